import type { CohortCell } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { placesInTime } from './moments'

/** What hardly changes in a person: rows that differ in it are of different people. */
export interface Trait {
  column: number
  values: CohortCell[]
}

const NAMES =
  /(^|_)(sexo?|genero)(_|$)|gender|nasc|nacim|birth|dob|^(grupos?|groups?|diagnostico|diagnosis|dx|braco|arm|brazo|tratamento|treatment|tratamiento|condicao|condition|condicion)$/
const NEARLY_ALL = 0.9

/** A column's name in small letters without accents, its words parted by "_". */
export function keyOf(name: string): string {
  return name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
}

/** Whether a column is called as what hardly changes in a person. */
export function isTrait(name: string): boolean {
  return NAMES.test(keyOf(name))
}

/** Sex, birth and group, unless the groups are moments such as "pré" and "pós". */
export function traitsOf({ columns, rows }: TableData): Trait[] {
  return columns.flatMap((name, column) => {
    if (!isTrait(name)) return []
    const values = rows.map((row) => row[column] ?? null)
    const levels = [...new Set(values)].filter((value) => value !== null)
    const isBirth = /nasc|nacim|birth|dob/.test(keyOf(name))
    const moments =
      !isBirth && levels.every((level) => typeof level === 'string') && placesInTime(levels as string[])
    return levels.length > 1 && !moments ? [{ column, values }] : []
  })
}

/**
 * Whether rows with one key agree in each trait: they don't where one differs within many keys, and `chance` is how probable so
 * much agreement is among rows that fall together at random.
 */
export function keptWithin(traits: Trait[], keys: (string | number | null)[]) {
  let differs = false
  let chance = 1
  for (const { values } of traits) {
    const found = new Map<string | number, { first: CohortCell; later: number; same: number }>()
    const counts = new Map<CohortCell, number>()
    let known = 0
    values.forEach((value, i) => {
      const key = keys[i] ?? null
      if (value === null || key === null) return
      known++
      counts.set(value, (counts.get(value) ?? 0) + 1)
      const group = found.get(key)
      if (!group) found.set(key, { first: value, later: 0, same: 0 })
      else {
        group.later++
        if (group.first === value) group.same++
      }
    })
    const groups = [...found.values()].filter(({ later }) => later > 0)
    if (groups.length === 0) continue
    const kept = groups.filter(({ later, same }) => same >= NEARLY_ALL * later).length
    const alike = [...counts.values()].reduce((sum, count) => sum + (count / known) ** 2, 0)
    if (kept < NEARLY_ALL * groups.length) differs = true
    chance *= alike ** kept
  }
  return { differs, chance }
}
