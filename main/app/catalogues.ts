import { createRequire } from 'node:module'
import type { Language } from '../../shared/i18n'
import type { Catalogue } from '../../shared/i18n/catalogue'

const load = createRequire(import.meta.url)

/** Found by the package's own name for the folder, which holds wherever the build puts this module. */
export function readCatalogue(idioma: Language): Catalogue {
  return load(`#texts/${idioma}.json`)
}
