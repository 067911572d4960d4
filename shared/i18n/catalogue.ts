import { IDIOMAS, type Language } from './languages'

/** The texts of one language by their keys, as tools/generate.mjs writes them. */
export type Catalogue = Readonly<Record<string, string>>

const catalogues = new Map<string, Catalogue>()
let read: ((idioma: Language) => Catalogue) | null = null

export function addCatalogue(idioma: Language, catalogue: Catalogue): void {
  catalogues.set(idioma, catalogue)
}

/** Where files can be read at once, each language is, when somebody first asks for one of its texts. */
export function readCataloguesWith(reader: (idioma: Language) => Catalogue): void {
  read = reader
}

/** Undefined for a language that we don't speak, or that nobody has added yet. */
export function catalogueOf(idioma: string): Catalogue | undefined {
  const known = catalogues.get(idioma)
  const ours = IDIOMAS.find((one) => one === idioma)
  if (known || !read || !ours) return known
  const catalogue = read(ours)
  catalogues.set(ours, catalogue)
  return catalogue
}
