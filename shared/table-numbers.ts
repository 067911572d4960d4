import type { ArtifactTable } from './jobs'

/** Past this many decimals a number is written with its power of ten. */
const MOST_DECIMALS = 6
/** "p", "p corrigido", "Valor de p", "P-value" */
const P_VALUE = /^(p|valor(es)?( de |[- ])p)(?![\p{L}\d])/iu
/** How many p values are small, or how large a share of them: "p < 0,05 (%)", "p abaixo de alfa", "p significativos" */
const OF_P_VALUES = new RegExp(
  [
    '[<>≤≥]=? ?([\\d.,]|alfa|alpha|α)',
    '[^\\d ] ?%', // not "IC 95%"
    '\\((n|contagem|count|recuento|propor\\S+|fra[cç]\\S+|share)\\)',
    '\\b(abaixo|acima|below|above|under|debajo|encima|significa(tiv|nt)\\S*)(?!\\S)',
    '\\b(menor|maior|mayor|inferior|superior|less|smaller|greater)(es)? (do )?(que|than|a|ao|al)(?!\\S)',
  ].join('|'),
  'i',
)
/** "ano", "exam_year", "Código do centro"; not "Perda por ano" */
const YEAR_OR_IDENTIFIER =
  /(?<!(\/|\b(por|per|ao|al|cada|each|a|no|in)) *)\b(ano|year|id|codigo|cod|code|identificador|identifier|prontuario|mrn|semente|semilla|seed)\b|^(participante?|sujeito|sujeto|subject|paciente|patient)$/

export type NumberWriter = (value: number) => string

/**
 * How each column of a result writes its numbers, on the screen and in reports: with one number of decimals, so
 * that they align, and p values as papers do.
 * @param local "pt-BR", "en-US" or "es-ES".
 */
export function numberWriters({ columns, rows }: Pick<ArtifactTable, 'columns' | 'rows'>, local: string) {
  return columns.map((name, c): NumberWriter => {
    const numbers = rows.map((row) => row[c]).filter((cell) => typeof cell === 'number')
    return writerByName(name, numbers, local) ?? writer(local, decimalsOf(numbers))
  })
}

/** For numbers whose name says how they are written: p values, years and identifiers. Else null. */
export function writerByName(name: string, numbers: number[], local: string): NumberWriter | null {
  if (P_VALUE.test(name.trim()) && !OF_P_VALUES.test(name) && numbers.every((p) => p >= 0 && p <= 1))
    return pWriter(local)
  if (!YEAR_OR_IDENTIFIER.test(wordsOf(name))) return null
  return new Intl.NumberFormat(local, { useGrouping: false, maximumFractionDigits: 20 }).format
}

/** "0,043" and "< 0,001" */
function pWriter(local: string): NumberWriter {
  const { format } = fixed(local, 3)
  return (p) => (p < 0.001 ? `< ${format(0.001)}` : format(p))
}

/** "AnoDoExame" and "ano_do_exame" are "ano do exame". */
function wordsOf(name: string): string {
  return name
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .normalize('NFD')
    .replace(/\p{Mn}/gu, '')
    .replace(/[\s_.]+/g, ' ')
    .trim()
    .toLowerCase()
}

/** Three digits of the largest number and two decimals at least, but none that no number has. */
function decimalsOf(numbers: number[]): number {
  let largest = 0
  let needed = 0
  for (const number of numbers) {
    if (!Number.isFinite(number)) continue
    largest = Math.max(largest, Math.abs(number))
    while (needed < MOST_DECIMALS && Math.abs(number - Number(number.toFixed(needed))) > 1e-9) needed++
  }
  const telling = largest > 0 ? Math.max(2, 2 - Math.floor(Math.log10(largest))) : 0
  return largest > 0 && largest < 1e-4 ? telling : Math.min(needed, telling)
}

function writer(local: string, decimals: number): NumberWriter {
  const { format } = fixed(local, Math.min(decimals, MOST_DECIMALS))
  const scientific = new Intl.NumberFormat(local, { minimumFractionDigits: 2, maximumFractionDigits: 2 })
  return (value) => {
    // What the decimals would blur keeps its size: 2e-15 is not 0.
    const blurred = value !== 0 && Math.abs(value) < 0.5 * 10 ** -decimals
    if (!Number.isFinite(value) || (decimals <= MOST_DECIMALS && !blurred)) return format(value)
    const [digits, power] = value.toExponential(2).split('e')
    return `${scientific.format(Number(digits))}e${power}`
  }
}

function fixed(local: string, decimals: number) {
  return new Intl.NumberFormat(local, { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
}
