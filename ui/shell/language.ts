import {
  type Chave,
  type ChavePlural,
  etiquetaLocal,
  IDIOMA_PADRAO,
  type Idioma,
  traduzir,
  traduzirPlural,
  type Valores,
} from '../../shared/i18n'

/** What `t` looks like to whoever gets it handed over. */
export type Traduzir = (chave: Chave, valores?: Valores) => string
export type TraduzirPlural = (chave: ChavePlural, n: number, valores?: Valores) => string

let idioma: Idioma = IDIOMA_PADRAO
let local = etiquetaLocal(idioma)

/** For code outside the view tree; views take theirs from `useI18n`, which redraws them. */
export const t: Traduzir = (chave, valores) => traduzir(idioma, chave, valores)
export const tn: TraduzirPlural = (chave, n, valores) => traduzirPlural(idioma, chave, n, valores)

export function idiomaDaTela(): Idioma {
  return idioma
}

/** The locale tag that numbers, dates and sorting follow: "pt-BR", "en-US" or "es-ES". */
export function localDaTela(): string {
  return local
}

/** Only the translation provider calls this. */
export function definirIdiomaDaTela(novo: Idioma) {
  idioma = novo
  local = etiquetaLocal(novo)
}

/** A number written with a point, as the screen's language writes it. */
export function decimalDaTela(text: string): string {
  return idioma === 'en' ? text : text.replace('.', ',')
}
