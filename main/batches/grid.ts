import type { Cell, Table } from './aggregate'

/** What runs when one parameter or several take every value that somebody wants to compare. */
export type Combination = Record<string, unknown>

export const MAX_COMBINATIONS = 512

/**
 * Every combination of a grid's values over the base parameters: the first parameter changes slowest, the last fastest.
 * Members without a list of values are left out; beyond 512, the later combinations are.
 */
export function expandirGrade(base: Combination, grade: Record<string, unknown>): Combination[] {
  let combinations = [{ ...base }]
  for (const [parameter, values] of Object.entries(grade)) {
    if (!Array.isArray(values) || values.length === 0) continue
    combinations = combinations
      .flatMap((one) => values.map((value) => ({ ...one, [parameter]: value })))
      .slice(0, MAX_COMBINATIONS)
  }
  return combinations
}

/** A row for each combination, and a column for each parameter that one of them sets. */
export function gradeParaTabela(combinacoes: Combination[]): Table {
  const parameters = [...new Set(combinacoes.flatMap((one) => Object.keys(one)))]
  return {
    columns: ['combinacao', 'exploratorio', ...parameters],
    rows: combinacoes.map((one, i) => [i + 1, 'true', ...parameters.map((name) => cellOf(one[name]))]),
  }
}

function cellOf(value: unknown): Cell {
  if (typeof value === 'number' || typeof value === 'string') return value
  return JSON.stringify(value ?? null) === 'null' ? null : JSON.stringify(value)
}
