import { CHANNELS } from '../../bridge/channels'
import type { RSessionLoadRequest, RSessionState } from '../../shared/session'
import {
  exigirCaminho,
  exigirNomeDeObjetoR,
  exigirObjeto,
  exigirTexto,
  numero,
  recusar,
  registerAction,
  registrarResult,
  registrarValor,
  t,
} from '../app'
import {
  evalInSession,
  getSessionState,
  interruptSession,
  loadImageIntoSession,
  startSession,
  stopSession,
} from '.'
import { belongToAccount } from './account'

const MAX_CODIGO_SESSAO = 200_000

export function registrarSessaoR(): void {
  registrarResult(CHANNELS.rSessionStart, own(startSession))
  registrarResult(
    CHANNELS.rSessionEval,
    own(([codigo]) => evalInSession(parseCommand(codigo))),
  )
  registerAction(CHANNELS.rSessionInterrupt, own(interruptSession))
  registerAction(CHANNELS.rSessionStop, own(stopSession))
  registrarValor(CHANNELS.rSessionState, own(getSessionState), estadoDeSessaoIndisponivel)
  registrarResult(
    CHANNELS.rSessionLoad,
    own(([pedido]) => loadImageIntoSession(parseLoad(pedido))),
  )
}

/** Answers a request once the session is that of the account that asks. */
function own<T>(answer: (args: unknown[]) => T | Promise<T>): (args: unknown[]) => Promise<T> {
  return async (args) => {
    await belongToAccount()
    return answer(args)
  }
}

function parseCommand(valor: unknown): string {
  if (typeof valor === 'string' && valor.length > MAX_CODIGO_SESSAO) {
    const tamanhos = { tamanho: numero(valor.length), limite: numero(MAX_CODIGO_SESSAO) }
    recusar('erro.ipc.comando_longo', tamanhos, 'code-too-large')
  }
  return exigirTexto(valor, 'campo.comando_r', MAX_CODIGO_SESSAO)
}

function parseLoad(valor: unknown): RSessionLoadRequest {
  const { path, objectName } = exigirObjeto(valor, 'campo.carga_arquivo')
  return {
    path: exigirCaminho(path, 'campo.arquivo'),
    objectName: exigirNomeDeObjetoR(objectName, 'campo.nome_objeto'),
  }
}

function estadoDeSessaoIndisponivel(): RSessionState {
  return {
    status: 'parada',
    id: null,
    startedAt: null,
    objects: [],
    memoryBytes: null,
    rVersion: null,
    error: t('erro.ipc.sessao_r_indisponivel'),
  }
}
