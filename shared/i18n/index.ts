import { catalogueOf } from './catalogue'
import { IDIOMA_PADRAO, IDIOMAS, type Language } from './languages'

export type { PluralKey, TextKey } from './keys'
export { IDIOMA_PADRAO, IDIOMAS, type Language }

export type TextValues = Record<string, unknown>

const LOCALE_TAGS: Record<Language, string> = { pt: 'pt-BR', en: 'en-US', es: 'es-ES' }
const PARAMETRO = /\{([a-z_][a-z0-9_]*)\}/g

export function etiquetaLocal(idioma: string): string {
  return idioma === 'pt' || idioma === 'es' ? LOCALE_TAGS[idioma] : LOCALE_TAGS.en
}

/** "pt_BR" gives "pt"; a language we don't speak gives null. */
export function normalizarIdioma(valor: unknown): Language | null {
  if (typeof valor !== 'string') return null
  const first = valor.trim().toLowerCase().replace('_', '-').split('-')[0]
  return IDIOMAS.find((idioma) => idioma === first) ?? null
}

export function idiomaEfetivo(preferencia: string | null | undefined, sistema: Language): Language {
  if (!preferencia || preferencia === 'auto') return sistema
  return normalizarIdioma(preferencia) ?? IDIOMA_PADRAO
}

/** A key's text in a language, else in Portuguese, else the key itself. */
export function traduzir(idioma: string, chave: string, valores?: TextValues): string {
  if (!chave) return ''
  const text = textIn(idioma, chave) ?? textIn(IDIOMA_PADRAO, chave) ?? chave
  return interpolar(text, valores)
}

/** The key's ".um" or ".outros" text, by the count cut to a whole number. */
export function traduzirPlural(idioma: string, chave: string, n: number, valores?: TextValues): string {
  const whole = Number.isFinite(n) ? Math.abs(Math.trunc(n)) : 0
  return traduzir(idioma, `${chave}${whole === 1 ? '.um' : '.outros'}`, {
    n: formatarNumero(idioma, n),
    ...valores,
  })
}

export function formatarNumero(idioma: string, n: number): string {
  if (!Number.isFinite(n)) return String(n)
  let format = formats.get(idioma)
  if (!format) {
    format = new Intl.NumberFormat(etiquetaLocal(idioma))
    formats.set(idioma, format)
  }
  return format.format(n)
}

const formats = new Map<string, Intl.NumberFormat>()

function textIn(idioma: string, chave: string): string | undefined {
  const catalogue = catalogueOf(idioma)
  return catalogue && Object.hasOwn(catalogue, chave) ? catalogue[chave] : undefined
}

function interpolar(text: string, valores?: TextValues): string {
  if (!valores || !text.includes('{')) return text
  return text.replace(PARAMETRO, (whole, name: string) =>
    Object.hasOwn(valores, name) ? String(valores[name]) : whole,
  )
}
