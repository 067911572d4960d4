import names from '../../../r-library/lib/data/event-columns.txt?raw'
import type { SignalAnnotation } from '../../../shared/signals'
import { numberIn } from '../../../shared/values'
import type { TableData } from '../../../shared/workspace'
import type { Translate } from '../../shell'

/** Markers from a table of events, in the order of time. */
export interface TableMarkers {
  itens: SignalAnnotation[]
  /** Rows that don't say when. */
  descartadas: number
}

/** What the columns of event tables are called, which cards know, too. */
const CALLED = names.split('\n').map((line) => line.split(' '))

/** Null for a table without a column that says when. */
export function marcadoresDaTabela(table: Pick<TableData, 'columns' | 'rows'>): TableMarkers | null {
  const { rows } = table
  const onsetColumn = acharColuna(table, 'onset')
  const durationColumn = acharColuna(table, 'duration')
  const labelColumn = acharColuna(table, 'label')
  if (onsetColumn < 0) return null
  const itens = rows.flatMap((row): SignalAnnotation[] => {
    const onset = numeroDaCelula(row[onsetColumn])
    if (onset === null || onset < 0) return []
    const duration = Math.max(0, numeroDaCelula(row[durationColumn]) ?? 0)
    return [{ onset, duration, label: String(row[labelColumn] ?? '').trim() }]
  })
  return { itens: itens.sort(byOnset), descartadas: rows.length - itens.length }
}

export function byOnset(a: SignalAnnotation, b: SignalAnnotation): number {
  return a.onset - b.onset
}

/**
 * The surest name that a column has decides, wherever that column stands. "Trial type" is "trialtype", and a
 * column that is there and says nothing gives way to another. So does a condition that is the same in all rows, as a
 * session's is, to a label that tells kinds apart, and a trial's to a surer label that tells what happens in it.
 */
function acharColuna(
  { columns, rows }: Pick<TableData, 'columns' | 'rows'>,
  what: 'onset' | 'duration' | 'label',
): number {
  const keys = columns.map((name) =>
    (name ?? '')
      .normalize('NFD')
      .toLowerCase()
      .replace(/[^a-z0-9]/g, ''),
  )
  const [, ...known] = CALLED.find(([kind]) => kind === what)!
  const found = known.map((name) => keys.indexOf(name)).filter((column) => column >= 0)
  const telling = found.filter((column) => rows.some((row) => row[column] !== null))
  const condition = telling.findIndex((column) => keys[column]!.startsWith('cond'))
  if (condition < 0 || keys[telling[0]!] === 'trialtype') return telling[0] ?? found[0] ?? -1
  const cells = (column: number) => rows.map((row) => row[column]!)
  const conditions = cells(telling[condition]!)
  const others = new Set(conditions).size === 1 ? telling : telling.slice(0, condition)
  return others.find((column) => tellsMore(cells(column), conditions)) ?? telling[condition]!
}

/**
 * Whether a label in each row, none of them a row's own, tells more than the condition. A trial's condition changes
 * only where the next trial begins, always with the same kind of event, such as fixation. A trial has two to five
 * events, and (nearly) every third has another condition than the one before: blocks don't.
 */
function tellsMore(labels: TableData['rows'][0], conditions: TableData['rows'][0]): boolean {
  const kinds = new Set(labels).size
  if (labels.includes(null) || kinds < 2 || kinds > labels.length / 2) return false
  if (new Set(conditions).size === 1) return true
  const has = labels
    .map((label, i) => ({ label, condition: conditions[i]! }))
    .filter((row) => row.condition !== null)
  const begins = has.filter((row, i) => row.condition !== has[i - 1]?.condition)
  const isFirst = (row: { label: unknown }) => row.label === begins[0]!.label
  const trials = has.filter(isFirst).length
  const events = has.length / trials
  return begins.every(isFirst) && events > 1.6 && events <= 5 && begins.length >= 0.3 * trials
}

function numeroDaCelula(cell: unknown): number | null {
  if (typeof cell !== 'number' && typeof cell !== 'string') return null
  const text = String(cell).trim()
  return numberIn(text.includes('.') ? text : text.replace(',', '.'))
}

/** "Sleep stage N1", "Stage1", "SLEEP-S1", "Fase N1" and "N1" are stages of their own. */
const STAGE =
  /stage|est[aá][gd]io|(?<![a-z])(fase|etapa|sleep|sono|sue[ñn]o)(?![a-z])|(?<![a-z])n(rem)?[\s_-]?\d$/i

/** Each run of blanks or digits is tried from its beginning only, or long texts would take minutes. */
const NUMBER_AT_END = /(?<![\s_-])[\s_-]*(?<!\d)\d+$/

/** "Stimulus/S  1" is a "Stimulus", and "trial_12" a "trial". */
export function tipoDoEvento({ label }: Pick<SignalAnnotation, 'label'>, t: Translate): string {
  const text = label.trim()
  if (!text) return t('sinal.eventos.tipo_sem_rotulo')
  const slash = text.indexOf('/')
  if (slash > 0) return text.slice(0, slash).trim()
  return (!STAGE.test(text) && text.replace(NUMBER_AT_END, '')) || text
}
