import { CARTOES } from './cartoes'
import type { Texto } from './familia'
import { FAMILIAS } from './familias'

export type Catalogo = ReadonlyMap<string, string>

/** The three catalogues, from key to text, in the order of their keys. */
export const CATALOGOS: { pt: Catalogo; en: Catalogo; es: Catalogo } = build()

function build() {
  const entries = [...FAMILIAS, CARTOES].flatMap((family) => Object.entries<Texto>(family))
  entries.sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0))
  const catalogue = (language: 0 | 1 | 2): Catalogo =>
    new Map(entries.map(([key, text]) => [key, text[language]]))
  return { pt: catalogue(0), en: catalogue(1), es: catalogue(2) }
}
