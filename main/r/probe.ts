import { platform } from 'node:os'
import { log, paths } from '../app'
import { execCapture } from './capture'
import { taggedLines } from './protocol'

const PROBE_TIMEOUT_MS = 20_000

export interface RProbe {
  version: string
  major: number
  minor: number
  platform: string
  home: string
  libPaths: string[]
}

const PROBE_CODE = Object.entries({
  VERSION: 'R.version.string',
  MAJOR: 'R.version$major',
  MINOR: 'R.version$minor',
  PLATFORM: 'R.version$platform',
  HOME: 'R.home()',
  LIBS: 'paste(.libPaths(), collapse = "|")',
})
  .map(([tag, value]) => String.raw`cat("<<LK${tag}>>"); cat(${value}); cat("\n")`)
  // R itself leaves its folder behind when the path of the temporary one holds a blank.
  .concat('unlink(tempdir(), recursive = TRUE)')
  .join('; ')

/** Asks a program what R it is; null when it is none. */
export async function probeCandidate(executable: string): Promise<RProbe | null> {
  // Windows looks for a bare name in the working folder first, and R runs an .Rprofile that it finds there.
  const options = { timeoutMs: PROBE_TIMEOUT_MS, cwd: paths.userDataDir() }
  if ((await execCapture(executable, ['--version'], options)).code !== 0) return null
  const { code, stdout, stderr } = await execCapture(executable, ['-e', PROBE_CODE], options)
  if (code !== 0) {
    log.debug('[R] Sondagem falhou em', executable, stderr.length > 200 ? `…${stderr.slice(-200)}` : stderr)
    return null
  }
  return parseProbe(stdout)
}

function parseProbe(output: string): RProbe | null {
  const tagged = (tag: string) => taggedLines(output, `<<LK${tag}>>`)[0] ?? ''
  const version = tagged('VERSION')
  const home = tagged('HOME')
  const major = Number.parseInt(tagged('MAJOR'), 10)
  if (!version || !home || Number.isNaN(major)) return null
  return {
    version,
    major,
    minor: Number.parseInt(tagged('MINOR'), 10) || 0,
    platform: tagged('PLATFORM') || platform(),
    home,
    libPaths: tagged('LIBS')
      .split('|')
      .map((path) => path.trim())
      .filter(Boolean),
  }
}
