import names from '../../../r-library/lib/data/identifying-names.txt?raw'

const ROOTS = new Set(names.trim().split('\n'))

/** The columns of a queue that are no measures, by their keys. */
export const ORDER = 'ordem'
export const CODE = 'codigo_cego'
export const ATYPICAL = 'metricas_atipicas'

/** Whether a column's name says that it tells whose a row is, or in which group or site. The card has the same rule. */
export function colunaIdentificadora(name: unknown): boolean {
  const key = chaveDeColuna(name)
  if (key === ORDER || key === CODE || key === ATYPICAL) return false
  const words = key.split('_')
  return ROOTS.has(key) || (words.length > 1 && (ROOTS.has(words[0]!) || ROOTS.has(words.at(-1)!)))
}

/** "Código cego" → "codigo_cego" */
export function chaveDeColuna(name: unknown): string {
  return String(name ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
}
