import { mkdirSync, statSync } from 'node:fs'
import { messageOf } from '../../shared/result'
import { captureChild, log, paths } from '../app'
import { ambienteDoRscript, argumentosDoRscript } from './bundled'

const DEFAULT_TIMEOUT_MS = 15 * 60_000
const LONGEST_TIMEOUT_MS = 24 * 3_600_000

export interface CaptureResult {
  /** -1 when it could not start, was stopped, or ended by a signal. */
  code: number
  stdout: string
  stderr: string
}

export interface CaptureSettings {
  timeoutMs?: number
  cwd?: string
  /** Added to the environment of every R, or put in its place. */
  env?: NodeJS.ProcessEnv
}

/** A short run of R whose whole output is wanted. Every failure is in the answer. */
export async function execCapture(
  executable: string,
  args: string[],
  options: CaptureSettings = {},
): Promise<CaptureResult> {
  const timeoutMs = timeLimit(options.timeoutMs)
  const end = await captureChild(executable, argumentosDoRscript(executable, args), {
    timeoutMs,
    cwd: existingFolder(options.cwd),
    env: buildEnv({ ...ambienteDoRscript(executable), ...options.env }),
  })
  let stderr = end.stderr + (end.error?.message ?? '')
  if (end.timedOut) {
    const seconds = Math.round(timeoutMs / 1000)
    stderr += `\nExecução interrompida: tempo limite de ${seconds} s excedido.`
  }
  return { code: end.timedOut ? -1 : (end.code ?? -1), stdout: end.stdout, stderr }
}

/** The back end's own environment with the packages that the application has installed. */
export function buildEnv(extra: NodeJS.ProcessEnv = {}): NodeJS.ProcessEnv {
  const env = { ...process.env }
  try {
    const library = paths.rUserLibDir()
    mkdirSync(library, { recursive: true })
    env.R_LIBS_USER = library
  } catch (error) {
    log.debug('[R] Biblioteca pessoal de pacotes indisponível:', messageOf(error))
  }
  for (const [name, value] of Object.entries(extra)) {
    if (name && typeof value === 'string' && !`${name}${value}`.includes('\0')) env[name] = value
  }
  return env
}

function timeLimit(ms: number | undefined): number {
  if (typeof ms !== 'number' || !Number.isFinite(ms) || ms <= 0) return DEFAULT_TIMEOUT_MS
  return Math.min(Math.floor(ms), LONGEST_TIMEOUT_MS)
}

function existingFolder(path: string | undefined): string | undefined {
  const folder = path?.trim()
  if (!folder || folder.includes('\0')) return undefined
  return statSync(folder, { throwIfNoEntry: false })?.isDirectory() ? folder : undefined
}
