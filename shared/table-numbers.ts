import type { ArtifactTable } from './jobs'

/** Past this many decimals a number is written with its power of ten. */
const MOST_DECIMALS = 6
/** "p", "p corrigido", "Valor de p", "P-value" */
const P_VALUE = /^(p|valor(es)?( de |[- ])p)(?![\p{L}\d])/iu

export type NumberWriter = (value: number) => string

/**
 * How each column of a result writes its numbers, on the screen and in reports: with one number of decimals, so
 * that they align, and p values as papers do.
 * @param local "pt-BR", "en-US" or "es-ES".
 */
export function numberWriters({ columns, rows }: Pick<ArtifactTable, 'columns' | 'rows'>, local: string) {
  return columns.map((name, c): NumberWriter => {
    const numbers = rows.map((row) => row[c]).filter((cell) => typeof cell === 'number')
    return isPValue(name, numbers) ? pWriter(local) : writer(local, decimalsOf(numbers))
  })
}

/** Whether numbers under this name are p values. */
export function isPValue(name: string, numbers: number[]): boolean {
  return P_VALUE.test(name.trim()) && numbers.every((p) => p >= 0 && p <= 1)
}

/** "0,043" and "< 0,001" */
export function pWriter(local: string): NumberWriter {
  const { format } = fixed(local, 3)
  return (p) => (p < 0.001 ? `< ${format(0.001)}` : format(p))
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
