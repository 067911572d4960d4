import { randomUUID } from 'node:crypto'
import type { IpcResult } from '../../shared/result'
import type { RSessionEvalResult } from '../../shared/session'
import { createTurns, dataOf, envelope, numero, Refusal, t } from '../app'
import { accountOfSession } from './account'
import { readyProcess } from './lifecycle'

const LIMITE_CODIGO = 2_000_000
const TEMPO_LIMITE_EVAL_MS = 10 * 60_000

const inTurn = createTurns()

/** Runs code in the session, after all that was sent before it; without a session, it begins one. */
export async function evalInSession(code: string): Promise<IpcResult<RSessionEvalResult>> {
  return envelope(() => {
    if (typeof code !== 'string') throw new Refusal('EINVAL', t('erro.sessao_r.comando_nao_texto'))
    if (code.length > LIMITE_CODIGO) {
      const sizes = { caracteres: numero(code.length), limite: numero(LIMITE_CODIGO) }
      throw new Refusal('ETOOBIG', t('erro.sessao_r.comando_grande_demais', sizes))
    }
    if (!code.trim()) return { requestId: randomUUID(), ok: true, output: '', plots: [], durationMs: 0 }
    const account = accountOfSession()
    return inTurn(async () => {
      if (accountOfSession() !== account) throw new Refusal('ENOSESSION', t('erro.sessao_r.encerrada'))
      return dataOf(await readyProcess()).eval(code, TEMPO_LIMITE_EVAL_MS)
    })
  })
}
