import {
  etiquetaLocal,
  IDIOMA_PADRAO,
  type Language,
  type PluralKey,
  type TextKey,
  type TextValues,
  traduzir,
  traduzirPlural,
} from '../../shared/i18n'

/** What `t` looks like to whoever gets it handed over. */
export type Translate = (chave: TextKey, valores?: TextValues) => string
export type TranslatePlural = (chave: PluralKey, n: number, valores?: TextValues) => string

let idioma: Language = IDIOMA_PADRAO
let local = etiquetaLocal(idioma)

/** For code outside the view tree; views take theirs from `useI18n`, which redraws them. */
export const t: Translate = (chave, valores) => traduzir(idioma, chave, valores)
export const tn: TranslatePlural = (chave, n, valores) => traduzirPlural(idioma, chave, n, valores)

export function idiomaDaTela(): Language {
  return idioma
}

/** The locale tag that numbers, dates and sorting follow: "pt-BR", "en-US" or "es-ES". */
export function localDaTela(): string {
  return local
}

/** Only the translation provider calls this. */
export function definirIdiomaDaTela(novo: Language) {
  idioma = novo
  local = etiquetaLocal(novo)
}

/** A number written with a point, as the screen's language writes it. */
export function decimalDaTela(text: string): string {
  return idioma === 'en' ? text : text.replace('.', ',')
}
