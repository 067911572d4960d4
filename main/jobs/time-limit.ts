import { tn } from '../app'

const TEMPO_LIMITE_PADRAO_MS = 30 * 60_000
const TEMPO_LIMITE_MINIMO_MS = 10_000
const TEMPO_LIMITE_MAXIMO_MS = 12 * 3_600_000
/** A longer timer fires at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

export interface TimeLimit {
  ms: number
  origem: 'padrao' | 'ambiente' | 'cartao'
}

let global = fromEnvironment(process.env.LUMACREST_JOB_TIMEOUT_MS)

export function fromEnvironment(text = ''): TimeLimit {
  const value = Number.parseInt(text, 10)
  const ms = value >= TEMPO_LIMITE_MINIMO_MS ? value : TEMPO_LIMITE_PADRAO_MS
  return { ms, origem: ms === TEMPO_LIMITE_PADRAO_MS ? 'padrao' : 'ambiente' }
}

export function getJobTimeoutMs(): number {
  return global.ms
}

/** Answers the limit in force afterwards. */
export function setJobTimeoutMs(ms: number): number {
  if (Number.isFinite(ms) && ms >= TEMPO_LIMITE_MINIMO_MS) global = { ms: Math.floor(ms), origem: 'ambiente' }
  return global.ms
}

/** The card's own limit, within bounds, or that of all jobs. */
export function resolverTempoLimite(cardMinutes: number | undefined, otherwise = global): TimeLimit {
  if (!cardMinutes || !Number.isFinite(cardMinutes) || cardMinutes < 0) return otherwise
  const ms = Math.round(cardMinutes * 60_000)
  return { ms: Math.min(Math.max(ms, TEMPO_LIMITE_MINIMO_MS), TEMPO_LIMITE_MAXIMO_MS), origem: 'cartao' }
}

export function descreverLimite(ms: number): string {
  return ms < 60_000
    ? tn('erro.execucao_r.limite_segundos', Math.max(1, Math.round(ms / 1000)))
    : tn('erro.execucao_r.limite_minutos', Math.round(ms / 60_000))
}

/** Calls back once the time has passed, however long it is; answers how to call that off. */
export function after(ms: number, action: () => void): () => void {
  let timer: NodeJS.Timeout
  const wait = (left: number) => {
    const step = Math.min(left, LONGEST_TIMER_MS)
    timer = setTimeout(() => (left > step ? wait(left - step) : action()), step)
    timer.unref()
  }
  wait(ms)
  return () => clearTimeout(timer)
}
