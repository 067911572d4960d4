import { IDIOMA_PADRAO, type Language } from '../../shared/i18n'
import { addCatalogue, catalogueOf } from '../../shared/i18n/catalogue'

export function isLoaded(idioma: Language): boolean {
  return catalogueOf(idioma) !== undefined
}

/** Fetches a language's texts unless they are here. Until then they come in Portuguese. */
export async function loadLanguage(idioma: Language): Promise<void> {
  if (isLoaded(idioma)) return
  const { default: catalogue } = await import(`../../shared/i18n/catalogues/${idioma}.json`)
  addCatalogue(idioma, catalogue)
}

/** What a screen in this language needs: Portuguese stands in for texts that are missing or cannot be had. */
export async function loadTexts(idioma: Language): Promise<void> {
  await Promise.allSettled([loadLanguage(IDIOMA_PADRAO), loadLanguage(idioma)])
}
