import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { startChild } from '../main/app/children'
import {
  gerarInputR,
  JOB_INPUT_FILE,
  JOB_OUT_DIR,
  JOB_RESULTS_FILE,
  JOB_SCRIPT_FILE,
  readMarkedLine,
  scriptCall,
} from '../main/r/protocol'
import type { Artifact } from '../shared/jobs'
import { type Card, catalogEntry } from './cards.mjs'

const root = resolve(import.meta.dirname, '..')
const library = join(root, 'r-library')

export interface CardTrial {
  card: Card
  /** In place of the card's own script. */
  code?: string
  files?: string[]
  /** Texts are taken as the Lab's form takes them. */
  params?: Record<string, unknown>
  folder?: string
  onLine?: (line: string) => void
  timeoutMs?: number
}

export interface CardRun {
  folder: string
  exitCode: number
  seconds: number
  console: string
  results: {
    status: string
    error?: string
    metrics: Record<string, number | string | null>
    artifacts: Artifact[]
  } | null
}

/**
 * Runs a card on files and parameters as a job would, without the application. What runs too long is interrupted
 * as a person would interrupt it.
 */
export async function runCard(trial: CardTrial): Promise<CardRun> {
  const { card, code, files = [], params = {}, onLine, timeoutMs = 600_000 } = trial
  const folder = trial.folder ?? mkdtempSync(join(tmpdir(), `card ${card.id} `))
  const out = join(folder, JOB_OUT_DIR)
  const script = join(folder, JOB_SCRIPT_FILE)
  const input = join(folder, JOB_INPUT_FILE)
  const libDir = join(library, 'lib')
  mkdirSync(out, { recursive: true })
  writeFileSync(script, code ?? readFileSync(join(library, 'scripts', `${card.id}.R`)))
  writeFileSync(
    input,
    gerarInputR({
      job_id: 'test',
      script_id: card.id,
      job_dir: folder,
      output_dir: out,
      inputs: files.map((file) => resolve(file)),
      params: formValues(card, params),
      declared: catalogEntry(card).params,
      lib_dir: libDir,
      user_lib: process.env.R_LIBS_USER ?? '',
      models: {},
      models_errors: {},
      models_dir: process.env.TV_MODELOS_DIR ?? '',
    }),
  )

  const started = performance.now()
  const lines: string[] = []
  const take = (line: string) => {
    lines.push(line)
    onLine?.(line)
  }
  const call = scriptCall({ script, input, libDir })
  const child = startChild('Rscript', call.argumentos, {
    cwd: folder,
    env: { ...process.env, ...call.ambiente },
    onStdoutLine: take,
    onStderrLine: take,
  })
  const timer = setTimeout(() => child.stop(), timeoutMs)
  const { code: exitCode, error } = await child.end
  clearTimeout(timer)
  if (error) throw error
  const seconds = (performance.now() - started) / 1000
  return { folder, exitCode: exitCode ?? 1, seconds, console: lines.join('\n'), results: resultsOf(folder) }
}

export function sampleFiles(sample: Card['samples'][number] | undefined): string[] {
  return (sample?.files ?? []).map((file) => join(root, 'examples', file))
}

/** A marked line in words; other lines as they are. */
export function readable(line: string): string {
  const marked = readMarkedLine(line)
  if (!marked) return line
  const { before, marker } = marked
  if (marker?.kind === 'LOG') return `${before}[${marker.level}] ${marker.text}`
  if (marker?.kind === 'PROGRESS') return `${before}${marker.percent}% ${marker.message ?? ''}`
  if (marker?.kind === 'ARTIFACT') return `${before}+ ${marker.artifact.type}: ${marker.artifact.title}`
  return before
}

function resultsOf(folder: string): CardRun['results'] {
  try {
    return JSON.parse(readFileSync(join(folder, JOB_RESULTS_FILE), 'utf8'))
  } catch {
    return null
  }
}

/** What the Lab sends for a form: the defaults, and texts turned into the parameter's type. */
function formValues({ id, params }: Card, given: Record<string, unknown>): Record<string, unknown> {
  const unknown = Object.keys(given).find((name) => !params.some((param) => param.name === name))
  if (unknown) throw new Error(`The card "${id}" has no parameter "${unknown}".`)
  const values = params.map((param) => [param.name, formValue(param, given[param.name] ?? param.default)])
  return Object.fromEntries(values.filter(([, value]) => value !== undefined))
}

/** A number left empty is left out, so that the script's own default holds. */
function formValue({ type }: Card['params'][number], value: unknown): unknown {
  const isNumber = type === 'number' || type === 'integer'
  const isList = type === 'columns' || type === 'multiselect'
  if (value === undefined || value === '') {
    if (type === 'boolean') return false
    return isNumber ? undefined : isList ? [] : ''
  }
  if (typeof value !== 'string') return value
  if (type === 'boolean') return value === 'true'
  if (isNumber) return Number(value.replace(',', '.'))
  return isList ? value.split(',').map((item) => item.trim()) : value.trim()
}
