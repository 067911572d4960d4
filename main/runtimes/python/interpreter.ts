import { existsSync } from 'node:fs'
import { basename, dirname, isAbsolute, normalize } from 'node:path'
import { captureChild, isPathInside, log, paths } from '../../app'
import { taggedLines } from '../../r'
import { avaliarVersaoPython } from './packages'

const PROBE_TIMEOUT_MS = 20_000

/** What an interpreter says of itself; a text is empty when it doesn't know. */
export interface PyProbe {
  major: number
  minor: number
  patch: number
  executable: string
  prefix: string
  /** Another one than `prefix` in a virtual environment: that of the Python it was made from. */
  basePrefix: string
}

/** Runs on any Python, however old: what it is has to be told. */
const PROBE_PROGRAM = `
import sys
def tell(tag, value): sys.stdout.write('<<' + tag + '>>' + (value or '') + '\\n')
tell('PYVER', '.'.join(str(part) for part in sys.version_info[:3]))
tell('PYEXE', sys.executable)
tell('PYPREFIX', sys.prefix)
tell('PYBASE', getattr(sys, 'base_prefix', sys.prefix))
`

/** Asks a program which Python it is; null when it is none. */
export async function sondar(exe: string, args: string[] = []): Promise<PyProbe | null> {
  const { code, stdout, stderr } = await captureChild(exe, [...args, '-c', PROBE_PROGRAM], {
    timeoutMs: PROBE_TIMEOUT_MS,
    env: ambientePython(),
    // Windows looks for a bare name in the working folder first.
    cwd: paths.userDataDir(),
  })
  if (code !== 0) {
    if (stderr.trim()) log.debug(`[Python] Sondagem falhou em "${exe}":`, stderr.trim().slice(-200))
    return null
  }
  const tagged = (tag: string) => taggedLines(stdout, `<<${tag}>>`)[0] ?? ''
  const [major, minor, patch] = tagged('PYVER').split('.').map(Number)
  if (!major || minor === undefined) return null
  return {
    major,
    minor,
    patch: patch ?? 0,
    executable: tagged('PYEXE'),
    prefix: tagged('PYPREFIX'),
    basePrefix: tagged('PYBASE'),
  }
}

export function atendeVersaoMinima({ major, minor }: PyProbe): boolean {
  return avaliarVersaoPython(major, minor).aceito
}

/** Like "Python 3.12.1". */
export function versionOf({ major, minor, patch }: PyProbe): string {
  return `Python ${major}.${minor}.${patch}`
}

/** The interpreter behind a bare name, a launcher or a script that picks one. */
export function refinarExecutavel(exe: string, { executable }: PyProbe): string {
  if (isAbsolute(executable) && existsSync(executable)) return normalize(executable)
  return isAbsolute(exe) ? normalize(exe) : exe
}

/**
 * The back end's environment without what would steer an interpreter to other packages than its own. How pip finds its
 * index stays as the system's administrator has set it.
 */
export function ambientePython(): NodeJS.ProcessEnv {
  const { PYTHONHOME, PYTHONPATH, PYTHONSTARTUP, VIRTUAL_ENV, ...env } = process.env
  return {
    ...env,
    PYTHONUNBUFFERED: '1',
    PYTHONIOENCODING: 'utf-8',
    PYTHONNOUSERSITE: '1',
    PIP_DISABLE_PIP_VERSION_CHECK: '1',
    PIP_NO_INPUT: '1',
  }
}

export function mesmoDiretorio(a: string, b: string): boolean {
  return isPathInside(a, b) && isPathInside(b, a)
}

/** A virtual environment's interpreter is a link to the one it was made from, and yet another. */
export function mesmoExecutavel(a: string, b: string): boolean {
  return basename(a) === basename(b) && mesmoDiretorio(dirname(a), dirname(b))
}
