/*
 * Turns a card's raw metadata into the short texts that the library shows. The functions hold no
 * state: they take the translators as arguments and return strings or lists. Missing values come
 * out as a shared dash, except where a type or quantity has a sentence of its own.
 */
import type { ModelCatalogEntry } from '../../shared/models'
import { PARAM_TYPES, type ParamType, type ScriptInputs, type ScriptParam } from '../../shared/scripts'
import { asGiven, kindLabel, number, type Translate, type TranslatePlural } from '../shell'

const NONE = '—'

/** How many files a card takes. */
export function quantityLabel(t: Translate, tn: TranslatePlural, inputs: ScriptInputs): string {
  // Rounds first and then lifts to zero, so 1.5 reads as 2 and -1 as no minimum.
  const min = Math.max(0, Math.round(inputs.min))
  if (inputs.max === null)
    return min === 0
      ? t('biblioteca.entradas.qualquer_quantidade')
      : tn('biblioteca.entradas.pelo_menos', min)
  // The maximum can't fall below the minimum: 3 and 1 give "exactly 3". The tests below rely on
  // this order, since a maximum of 0 then implies a minimum of 0.
  const max = Math.max(min, Math.round(inputs.max))
  if (max === 0) return t('biblioteca.entradas.nenhuma')
  if (min === max) return tn('biblioteca.entradas.exatamente', max)
  if (min === 0) return tn('biblioteca.entradas.ate', max)
  // The maximum picks the plural form; the minimum goes in as formatted text.
  return tn('biblioteca.entradas.faixa', max, { min: number(min) })
}

export function kindsLabel(t: Translate, { kinds }: ScriptInputs): string {
  // No kinds gives an empty string, which falls through to the "any kind" text.
  return kinds.map(kindLabel).join(' · ') || t('biblioteca.entradas.qualquer_tipo')
}

export function paramTypeLabel(t: Translate, type: string): string {
  // A type outside PARAM_TYPES has no translation key, so it is shown as written.
  return PARAM_TYPES.includes(type as ParamType) ? t(`biblioteca.param.tipo.${type as ParamType}`) : type
}

export function formatDefault(t: Translate, { default: value }: ScriptParam): string {
  // Compared with undefined and null rather than by truthiness, because 0 and false are real
  // defaults.
  if (value === undefined || value === null) return NONE
  if (typeof value === 'boolean') return t(value ? 'biblioteca.valor.sim' : 'biblioteca.valor.nao')
  if (typeof value === 'number') return asGiven(value)
  const text = Array.isArray(value) ? value.join(', ') : value
  return text.trim() ? text : NONE
}

/** All that is known of what a parameter takes. */
export function paramHelp(t: Translate, { help, options, min, max, required }: ScriptParam): string {
  const limit = (value: number | undefined) => (value === undefined ? NONE : asGiven(value))
  // Parts that don't apply are falsy and get filtered out. The limits are compared with undefined
  // so that a minimum of 0 still counts; with just a maximum of 10 the range reads "— a 10".
  const parts = [
    help,
    options?.length && t('biblioteca.param.opcoes', { lista: options.map(({ label }) => label).join(', ') }),
    (min !== undefined || max !== undefined) &&
      t('biblioteca.param.faixa', { minimo: limit(min), maximo: limit(max) }),
    required && t('biblioteca.param.obrigatorio'),
  ]
  return parts.filter(Boolean).join(' ') || NONE
}

/** The tags that say something of their own: a model's id has its mark instead. */
export function semEtiquetasDeModelo(tags: string[], models: ModelCatalogEntry[]): string[] {
  // The ids are taken as they are, while the tags are trimmed and lowercased: " WMH-SynthSeg "
  // matches "wmh-synthseg".
  const ids = new Set(models.map(({ id }) => id))
  return tags.filter((tag) => !ids.has(tag.trim().toLowerCase()))
}

/** A text's paragraphs, which blank lines separate. */
export function paragraphs(text: string): string[] {
  return text
    .split(/\n\s*\n/)
    .map((part) => part.trim())
    .filter(Boolean)
}
