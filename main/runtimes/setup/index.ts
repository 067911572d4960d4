import type { IpcResult } from '../../../shared/result'
import type { SetupState, SetupStepId } from '../../../shared/runtimes'
import { indisponivel } from '../../app'

export function estadoDoPreparo(): SetupState {
  return {
    ativo: false,
    passos: [],
    progresso: 0,
    pronto: false,
    primeiraExecucao: false,
    plataforma: 'outro',
  }
}

export async function executarPreparo(_steps?: SetupStepId[]): Promise<IpcResult> {
  return indisponivel()
}

export function cancelarPreparo(): void {}

export function marcarPreparoVisto(): void {}
