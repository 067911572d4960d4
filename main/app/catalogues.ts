import { createRequire } from 'node:module'
import type { Idioma } from '../../shared/i18n'
import type { Catalogue } from '../../shared/i18n/catalogue'

const load = createRequire(import.meta.url)

/** Found by the package's own name for the folder, which holds wherever the build puts this module. */
export function readCatalogue(idioma: Idioma): Catalogue {
  return load(`#texts/${idioma}.json`)
}
