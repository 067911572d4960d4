import { CHANNELS } from '../../bridge/channels'
import { SETUP_STEPS, type SetupState, type SetupStepId } from '../../shared/runtimes'
import { recusar, registerAction, registrarResult, registrarValor } from '../app'
import { cancelarPreparo, estadoDoPreparo, executarPreparo, marcarPreparoVisto } from '.'

/** All public: the machine is set up before anyone signs in. */
export function registerSetup(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.setupState, estadoDoPreparo, unavailableSetup, publico)
  registrarResult(CHANNELS.setupRun, ([passos]) => executarPreparo(parseSteps(passos)), publico)
  registerAction(CHANNELS.setupCancel, cancelarPreparo, publico)
  registerAction(CHANNELS.setupConcluir, marcarPreparoVisto, publico)
}

function unavailableSetup(): SetupState {
  return {
    ativo: false,
    passos: [],
    progresso: 0,
    pronto: false,
    primeiraExecucao: false,
    plataforma: 'outro',
  }
}

/** Without a list every step runs; a list of unknown steps must not be taken for that. */
function parseSteps(valor: unknown): SetupStepId[] | undefined {
  if (valor === null || valor === undefined) return undefined
  if (!Array.isArray(valor)) recusar('erro.ipc.pedido_invalido')
  const passos = valor.filter((passo) => SETUP_STEPS.includes(passo))
  if (valor.length && !passos.length) recusar('erro.ipc.pedido_invalido')
  return passos
}
