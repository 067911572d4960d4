import type { LogLevel } from '../../shared/jobs'
import type { ScriptParam } from '../../shared/scripts'
import { isRecord } from '../../shared/values'
import { toRLiteral } from './literal'

/**
 * What the back end and an R script say to each other: the input file, the call, and the marked lines that
 * come back. The other side is r-library/lib/run/job.R. Nothing here needs the application, so that the tools try
 * cards on the same road.
 */

/** What a job's folder holds; the support library relies on these names too. */
export const JOB_OUT_DIR = 'out'
export const JOB_SCRIPT_FILE = 'script.R'
export const JOB_INPUT_FILE = 'input.R'
export const JOB_RESULTS_FILE = 'results.json'

/** What a card finds as `.tv_input`. */
export interface JobInput {
  job_id: string
  script_id: string
  job_dir: string
  output_dir: string
  inputs: string[]
  params: Record<string, unknown>
  /** The parameters as the interface has read them. Without it, the library's catalogue says what they are. */
  declared?: ScriptParam[]
  lib_dir: string
  user_lib: string
  /** Folder of the weights, by model. */
  models: Record<string, string>
  models_errors: Record<string, string>
  models_dir: string
  /** What the weights must be, by model, in a run that frozen ones bind. */
  models_frozen?: Record<string, FrozenWeight[]>
}

export interface FrozenWeight {
  arquivo: string
  sha256: string
  /** What people call the project that froze it. */
  projeto: string
}

/** What a reader of a foreign format finds there. */
export interface ReaderInput {
  arquivo: string
  saida_dir: string
  lib_dir: string
  user_lib: string
  opcoes: Record<string, unknown>
}

/** The text of the file that a script reads its input from. */
export function gerarInputR(input: JobInput | ReaderInput): string {
  const fields = Object.entries(input).map(([name, value]) => `  ${name} = ${toRLiteral(value)}`)
  return `# Trevalion Lumacrest — entrada gerada automaticamente pelo aplicativo.
# Não edite este arquivo: ele é recriado a cada ${'job_id' in input ? 'execução' : 'conversão'}.

.tv_input <- list(
${fields.join(',\n')}
)
`
}

export interface ScriptCall {
  script: string
  /** Holds what `gerarInputR` wrote; free code has none. */
  input?: string
  /** The support library. */
  libDir: string
  /** Parameters, by name, that no file may hold. */
  secrets?: Record<string, string>
}

/** The arguments for Rscript, and what the support library looks for in the environment. */
export function scriptCall({ script, input, libDir, secrets = {} }: ScriptCall) {
  return {
    argumentos: ['--no-save', '--no-restore', script, ...(input ? [input] : [])],
    ambiente: {
      TV_LIB_DIR: libDir,
      ...(input && { TV_INPUT: input }),
      ...Object.fromEntries(Object.entries(secrets).map(([name, value]) => [`TV_SECRET_${name}`, value])),
      // Of eight kinds of matrix work that analyses do, one gained from more threads. In the others these wait for each
      // other: on a busy machine with 8 cores, 8 took up to 30 times the processor time of one, and longer.
      // OMP_NUM_THREADS would also bind the networks that run in Python.
      OPENBLAS_NUM_THREADS: '1',
      // On Linux each new vector of R is new memory, which comes in pages of 4 kB unless one asks for larger ones: in cards on
      // volumes of 256³ voxels half the processor time went there.
      GLIBC_TUNABLES: 'glibc.malloc.hugetlb=1',
    },
  }
}

export type Marker =
  | { kind: 'LOG'; level: LogLevel; text: string }
  | { kind: 'PROGRESS'; percent: number; message?: string }
  /** An output as the script describes it, not checked yet. */
  | { kind: 'ARTIFACT'; artifact: Record<string, unknown> }
  /** The script came to its end and has written its results. */
  | { kind: 'DONE' }

export interface MarkedLine {
  /** What the script had printed before without ending the line. */
  before: string
  /** Null for one that can't be read. */
  marker: Marker | null
}

const MARKER = /\[\[TV:(LOG|PROGRESS|ARTIFACT|DONE)\]\]/

/** A line with a marker, such as `[[TV:PROGRESS]]{"progress":40}`; null for any other line. */
export function readMarkedLine(line: string): MarkedLine | null {
  // Most lines of long outputs carry no marker, and this test is the fastest.
  const found = line.includes('[[TV:') ? MARKER.exec(line) : null
  if (!found) return null
  const payload = parsePayload(line.slice(found.index + found[0].length))
  return { before: line.slice(0, found.index), marker: payload && markerOf(found[1]!, payload) }
}

function parsePayload(json: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(json)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

function markerOf(kind: string, payload: Record<string, unknown>): Marker | null {
  const { level, text, progress, message } = payload
  switch (kind) {
    case 'LOG':
      if (typeof text !== 'string' || !text) return null
      return { kind, level: level === 'warn' || level === 'error' ? level : 'info', text }
    case 'PROGRESS': {
      const percent = Number.isFinite(progress) ? Math.round(progress as number) : 0
      return {
        kind,
        percent: Math.min(Math.max(percent, 0), 100),
        ...(typeof message === 'string' && message.trim() && { message }),
      }
    }
    case 'ARTIFACT':
      return { kind, artifact: payload }
    case 'DONE':
      return { kind }
    default:
      return null
  }
}

/**
 * What stands behind the tag in each line that has it, such as `<<INV>>MASS|7.3`: how short runs answer. Lines
 * without it come from a person's start-up files.
 */
export function taggedLines(output: string, tag: string): string[] {
  return output.split(/[\r\n]+/).flatMap((line) => {
    const start = line.indexOf(tag)
    return start < 0 ? [] : line.slice(start + tag.length).trim()
  })
}
