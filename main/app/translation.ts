import {
  type Chave,
  type ChavePlural,
  formatarNumero,
  IDIOMA_PADRAO,
  type Idioma,
  idiomaEfetivo,
  normalizarIdioma,
  traduzir,
  traduzirPlural,
  type Valores,
} from '../../shared/i18n'
import { readCataloguesWith } from '../../shared/i18n/catalogue'
import { readCatalogue } from './catalogues'
import { currentHost } from './platform'
import { languageSetting } from './settings'

readCataloguesWith(readCatalogue)

/** The operating system's language, or Portuguese when it is none of ours. */
export function idiomaDoSistema(): Idioma {
  try {
    return normalizarIdioma(currentHost().facts().locale) ?? IDIOMA_PADRAO
  } catch {
    return IDIOMA_PADRAO
  }
}

/** Worked out at every call, so that a change of the setting reaches the very next text. */
export function idiomaAtual(): Idioma {
  try {
    return idiomaEfetivo(languageSetting(), idiomaDoSistema())
  } catch {
    return IDIOMA_PADRAO
  }
}

export function t(chave: Chave, valores?: Valores): string {
  return traduzir(idiomaAtual(), chave, valores)
}

export function tn(chave: ChavePlural, n: number, valores?: Valores): string {
  return traduzirPlural(idiomaAtual(), chave, n, valores)
}

export function numero(n: number): string {
  return formatarNumero(idiomaAtual(), n)
}
