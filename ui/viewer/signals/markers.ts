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

const COLUNAS_INICIO = ['onset', 'inicio', 'início', 'start', 'time', 'tempo', 'begin']
const COLUNAS_DURACAO = ['duration', 'duracao', 'duração', 'dur', 'length']
const COLUNAS_ROTULO = [
  'trial_type',
  'eventtype',
  'label',
  'rotulo',
  'rótulo',
  'stage',
  'estagio',
  'estágio',
  'event',
  'evento',
  'annotation',
  'anotacao',
  'anotação',
  'description',
  'descricao',
  'descrição',
  'type',
  'tipo',
  'value',
  'valor',
]

/** Null for a table without a column that says when. */
export function marcadoresDaTabela({
  columns,
  rows,
}: Pick<TableData, 'columns' | 'rows'>): TableMarkers | null {
  const onsetColumn = acharColuna(columns, COLUNAS_INICIO)
  const durationColumn = acharColuna(columns, COLUNAS_DURACAO)
  const labelColumn = acharColuna(columns, COLUNAS_ROTULO)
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

/** The first candidate that is a column decides, wherever that column stands. */
function acharColuna(columns: string[], candidates: string[]): number {
  const names = columns.map((name) => (name ?? '').trim().toLowerCase())
  const found = candidates.find((candidate) => names.includes(candidate))
  return found ? names.indexOf(found) : -1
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
