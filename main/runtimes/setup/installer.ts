import { readFileSync, statSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/result'
import { codeOf, log, paths, startChild, TERMINATE_AND_KILL } from '../../app'

const LIMIT_MS = 30 * 60_000
const OUTPUT_CHARACTERS = 1_048_576
const TOLD_CHARACTERS = 400

export interface SetupCommand {
  exe: string
  args: string[]
  /** Added to the back end's own environment. */
  env?: NodeJS.ProcessEnv
}

export interface SetupCommandResult {
  /** -1 when it could not start, was stopped, or ended by a signal. */
  code: number
  output: string
  /** The system's word for why it could not start; empty when it gives none. */
  notStarted?: string
  /** Nobody answered the question for the password. */
  expired: boolean
}

/**
 * Runs an installer of the system's. Ended half-way, it would leave programs that work no more, and keep the next one
 * from beginning. So it goes on when the application ends, and is stopped only until it prints its first word: before
 * that, it waits for a password.
 *
 * @param mustFinish Called when it was to be stopped and can't be any more.
 */
export async function rodarComando(
  { exe, args, env }: SetupCommand,
  signal: AbortSignal,
  mustFinish: () => void,
): Promise<SetupCommandResult> {
  const file = join(paths.logsDir(), 'instalacao-r.log')
  const result: SetupCommandResult = { code: -1, output: '', expired: false }
  let stop = () => {}
  const timer = setTimeout(() => {
    result.expired = true
    stop()
  }, LIMIT_MS)
  timer.unref()
  try {
    await mkdir(paths.logsDir(), { recursive: true })
    const child = startChild(exe, args, { env: { ...process.env, ...env }, lastingOutput: file })
    stop = () => {
      if (statSync(file).size > 0) mustFinish()
      else child.stop(TERMINATE_AND_KILL)
    }
    signal.addEventListener('abort', stop)
    if (signal.aborted) stop()
    const { code, error } = await child.end
    if (error) throw error
    const output = readFileSync(file, 'utf8').slice(-OUTPUT_CHARACTERS)
    log.info(`[preparo] ${exe} terminou com o código ${code}; o que disse está em "${file}".`)
    return { ...result, code: code ?? -1, output, expired: result.expired && code === null }
  } catch (error) {
    return { ...result, output: messageOf(error), notStarted: codeOf(error) ?? '' }
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', stop)
  }
}

/** The last lines of what was printed, where the reason stands. */
export function cauda({ output }: Pick<SetupCommandResult, 'output'>): string {
  const text = output.trim()
  if (text.length <= TOLD_CHARACTERS) return text
  return `…${text.slice(-TOLD_CHARACTERS).replace(/^.*\n/, '')}`
}
