import nomes from '../../r-library/lib/data/person-columns.txt?raw'
import type { CohortCell, CohortParticipant } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { recusar, t } from '../app'

/** Whom the rows of a table speak of. */
export interface Identifier {
  /** Where it stands; -1 when no column says it. */
  column: number
  name: string
  /** The name of the column called "id" that gave way to it. */
  overruled?: string
}

/** The last of these names says least: a mere "id" may number the rows. */
const COLUNAS_IDENTIFICADOR = nomes.trim().split('\n')
/** Rows that tell what a column holds. */
const SAMPLED_ROWS = 200
const ALMOST_ALL = 0.9
const HALF = 0.5
/** Rows that a refusal names. */
const SHOWN_ROWS = 3

/** "sub-01", "SUB_01" and "01" name the same participant. */
export function normalizarRotulo(value: CohortCell): string {
  return String(value ?? '')
    .trim()
    .replace(/^sub[-_]?/i, '')
    .toLowerCase()
}

/** A label as a spreadsheet leaves it that takes it for a number. */
export function withoutZeros(rotulo: string): string {
  return rotulo.replace(/^0+(?=\d+$)/, '')
}

export function labelsOf(participantes: Pick<CohortParticipant, 'id'>[]): Set<string> {
  return new Set(participantes.map(({ id }) => normalizarRotulo(id)))
}

/**
 * A column with one of the known names, else one of codes such as "sub-01". A mere "id" gives way to such codes when it
 * only counts the rows or fits none of the project's people; where both fit, they must agree.
 */
export function findIdentifier(table: TableData, people: Set<string>, arquivo: string): Identifier {
  const names = table.columns.map((name) => name.trim().toLowerCase())
  const known = COLUNAS_IDENTIFICADOR.find((name) => names.includes(name))
  const by = (column: number) => ({ column, name: table.columns[column] ?? '' })
  if (!known) return by(codeColumn(table, people, ALMOST_ALL))
  const id = names.indexOf(known)
  const codes = known === 'id' ? codeColumn(table, people, HALF, id) : -1
  if (codes < 0) return by(id)

  const pairs = table.rows.map((row) => [normalizarRotulo(row[id]!), normalizarRotulo(row[codes]!)] as const)
  const fitting = (place: 0 | 1) => pairs.filter((pair) => people.has(pair[place])).length
  if (fitting(1) === 0) return by(id)
  const overruled = { ...by(codes), overruled: table.columns[id]! }
  if (fitting(0) === 0 || countsRows(pairs.map(([first]) => first))) return overruled
  const apart = pairs.flatMap(([a, b], i) => {
    const differ = a && b && withoutZeros(a) !== withoutZeros(b) && (people.has(a) || people.has(b))
    return differ ? [i] : []
  })
  if (apart.length > 0) refuse(table, arquivo, id, codes, apart)
  return fitting(1) > fitting(0) ? overruled : by(id)
}

/** The first column that holds participants' codes, in so large a part of the rows that hold something in it. */
function codeColumn({ columns, rows }: TableData, people: Set<string>, part: number, besides = -1): number {
  const sample = rows.slice(0, SAMPLED_ROWS)
  return columns.findIndex((_, column) => {
    if (column === besides) return false
    // Beside an "id", a few codes may be those of relatives.
    const seen = sample.filter((row) => row[besides < 0 ? column : besides] != null)
    const isCode = (cell: CohortCell) => /^sub([-_]|(?=\d))[a-z0-9]+$/i.test(String(cell))
    const codes = seen.filter((row) => isCode(row[column]!)).length
    const named = seen.filter((row) => isCode(row[column]!) || people.has(normalizarRotulo(row[column]!)))
    return codes > 0 && named.length >= part * seen.length
  })
}

/** Each row's number is the one after that of the row before. */
function countsRows(labels: string[]): boolean {
  const filled = labels.filter(Boolean)
  const [first] = filled
  return filled.every((label, i) => /^\d+$/.test(label) && Number(label) === Number(first) + i)
}

function refuse({ columns, rows }: TableData, arquivo: string, a: number, b: number, apart: number[]): never {
  const linhas = apart.slice(0, SHOWN_ROWS).map((i) => {
    const values = { n: `${i + 1}`, a: String(rows[i]![a]), b: String(rows[i]![b]) }
    return t('erro.coorte.linha_discordante', values)
  })
  const values = { arquivo, a: columns[a]!, b: columns[b]!, linhas: linhas.join('; ') }
  return recusar('erro.coorte.identificadores_discordam', values, 'EAMBIGUOUS')
}
