import {
  formatarNumero,
  IDIOMA_PADRAO,
  idiomaEfetivo,
  type Language,
  normalizarIdioma,
  type PluralKey,
  type TextKey,
  type TextValues,
  traduzir,
  traduzirPlural,
} from '../../shared/i18n'
import { catalogueOf, readCataloguesWith } from '../../shared/i18n/catalogue'
import { readCatalogue } from './catalogues'
import { currentHost } from './platform'
import { languageSetting } from './settings'

readCataloguesWith(readCatalogue)

/** The operating system's language, or Portuguese when it is none of ours. */
export function idiomaDoSistema(): Language {
  try {
    return normalizarIdioma(currentHost().facts().locale) ?? IDIOMA_PADRAO
  } catch {
    return IDIOMA_PADRAO
  }
}

/** Worked out at every call, so that a change of the setting reaches the very next text. */
export function idiomaAtual(): Language {
  try {
    return idiomaEfetivo(languageSetting(), idiomaDoSistema())
  } catch {
    return IDIOMA_PADRAO
  }
}

/** Reads the texts of the current language, which takes a moment, before somebody waits for one. */
export function readTexts(): void {
  catalogueOf(idiomaAtual())
}

export function t(chave: TextKey, valores?: TextValues): string {
  return traduzir(idiomaAtual(), chave, valores)
}

export function tn(chave: PluralKey, n: number, valores?: TextValues): string {
  return traduzirPlural(idiomaAtual(), chave, n, valores)
}

export function numero(n: number): string {
  return formatarNumero(idiomaAtual(), n)
}
