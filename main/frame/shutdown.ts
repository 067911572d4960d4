import { messageOf } from '../../shared/result'
import { log } from '../app/logger'
import { currentHost, perHost } from '../app/platform'
import { closeSession, getSessionState } from '../session'

const PRAZO_ENCERRAMENTO_MS = 8000

const state = perHost(() => ({ encerramentoRegistrado: false, encerrando: false }))

/** Holds back the quit, once and for a limited time, while a running R session is stopped. */
export function registrarEncerramento(): void {
  if (state().encerramentoRegistrado) return
  state().encerramentoRegistrado = true
  const host = currentHost()
  host.onQuitRequest((cancel) => {
    if (state().encerrando || !sessaoRAtiva()) return
    state().encerrando = true
    cancel()
    log.info('[ipc] Encerrando a sessão R antes de sair…')
    void comPrazo(shutdownServices(), PRAZO_ENCERRAMENTO_MS).then(() => host.quit())
  })
}

function sessaoRAtiva(): boolean {
  try {
    return getSessionState().status !== 'parada'
  } catch (error) {
    log.warn('[ipc] Não foi possível consultar a sessão R:', messageOf(error))
    return false
  }
}

async function shutdownServices(): Promise<void> {
  try {
    await closeSession()
  } catch (error) {
    log.error('[ipc] Falha ao encerrar a sessão R:', messageOf(error))
  }
}

/** Resolves when the operation has ended or its time is over. */
function comPrazo(operation: Promise<void>, limitMs: number): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => {
      log.warn('[ipc] A sessão R não encerrou no prazo; seguindo com o fechamento.')
      resolve()
    }, limitMs)
    void operation.then(() => {
      clearTimeout(timer)
      resolve()
    })
  })
}
