import type { RScriptMeta, ScriptParam } from '../../shared/scripts'
import { numberIn, parseBoolean } from '../../shared/values'
import { asGiven, number, type Translate, type TranslatePlural } from '../shell'

/** What a field of the form holds: boolean for a switch, a list for ticks, text for everything else. */
export type FormValue = boolean | string | string[]
export type FormValues = Record<string, FormValue>

export type CardWithParams = Pick<RScriptMeta, 'params'>

const WITH_THOUSANDS = /^[+-]?[1-9]\d{0,2}([.,]\d{3})+$/

export function valoresIniciais(card: CardWithParams): FormValues {
  return Object.fromEntries(card.params.map((param) => [param.name, valorInicial(param)]))
}

export function valorInicial(param: ScriptParam): FormValue {
  const { default: initial } = param
  if (param.type === 'boolean') return initial === true
  if (isList(param)) return Array.isArray(initial) ? initial.map(String) : []
  return defaultText(param)
}

/** The default as text, as the placeholder shows it; numbers with a point, as R writes them. */
export function defaultText({ default: initial }: ScriptParam): string {
  return initial === undefined || initial === null ? '' : String(initial)
}

export function estaVazio(param: ScriptParam, value: FormValue | undefined): boolean {
  if (param.type === 'boolean') return false
  if (Array.isArray(value)) return value.length === 0
  return typeof value !== 'string' || value.trim() === ''
}

/** "1,5" and "1.5" are the same number in every language of the screen. */
export function numeroDoTexto(value: FormValue | undefined): number | null {
  return typeof value === 'string' ? numberIn(value.trim().replace(',', '.')) : null
}

/**
 * One message for each parameter that the card can't run with.
 * @param filled What the form brought back from an earlier run. Like the defaults, it has numbers with a point.
 */
export function validarParams(
  t: Translate,
  card: CardWithParams,
  values: FormValues,
  filled: FormValues = {},
): Record<string, string> {
  const errors = card.params.map((param) => {
    const value = values[param.name]
    const isTyped = value !== defaultText(param) && value !== filled[param.name]
    return [param.name, paramError(t, param, value, isTyped)]
  })
  return Object.fromEntries(errors.filter(([, error]) => error !== null))
}

function paramError(t: Translate, param: ScriptParam, value: FormValue | undefined, isTyped: boolean) {
  if (estaVazio(param, value)) return param.required ? t('laboratorio.validacao.obrigatorio') : null
  if (!isNumeric(param)) return null
  if (isTyped && hasThousands(param, String(value).trim())) return t('laboratorio.validacao.milhares')
  const parsed = numeroDoTexto(value)
  if (parsed === null) return t('laboratorio.validacao.numero')
  if (param.type === 'integer' && !Number.isInteger(parsed)) return t('laboratorio.validacao.inteiro')
  if (param.min !== undefined && parsed < param.min)
    return t('laboratorio.validacao.minimo', { valor: asGiven(param.min) })
  if (param.max !== undefined && parsed > param.max)
    return t('laboratorio.validacao.maximo', { valor: asGiven(param.max) })
  return null
}

/**
 * Ten thousand written as "10.000" would silently run with ten. Of whole numbers "10,000" can't be meant otherwise; else
 * the screen's language says which of the two it is.
 */
function hasThousands({ type }: ScriptParam, text: string): boolean {
  const separator = number(11111).charAt(2)
  return WITH_THOUSANDS.test(text) && (type === 'integer' || text.includes(separator))
}

/** The values as a run takes them. A number left empty is left out, so that the script's own default holds. */
export function converterParams(card: CardWithParams, values: FormValues): Record<string, unknown> {
  const entries = card.params.map((param) => [param.name, convert(param, values[param.name])])
  return Object.fromEntries(entries.filter(([, value]) => value !== null))
}

function convert(param: ScriptParam, value: FormValue | undefined): unknown {
  if (param.type === 'boolean') return value === true
  if (isList(param)) return Array.isArray(value) ? value : []
  if (!isNumeric(param)) return typeof value === 'string' ? value.trim() : ''
  const parsed = numeroDoTexto(value)
  return parsed !== null && param.type === 'integer' ? Math.trunc(parsed) : parsed
}

/** The form of an earlier run: the way back from `converterParams`. */
export function runValues(card: CardWithParams, sent: Record<string, unknown>): FormValues {
  return Object.fromEntries(
    card.params.map((param) => {
      const value = sent[param.name]
      // What is missing was left empty. A required one can't have been: the card got it later.
      if (value === undefined)
        return [param.name, isNumeric(param) && !param.required ? '' : valorInicial(param)]
      return [param.name, valorInicial({ ...param, default: asDeclared(param, value) })]
    }),
  )
}

/** Programs write what they send in their own way: "sim" for true, a single choice without its list. */
function asDeclared(param: ScriptParam, value: unknown) {
  if (param.type === 'boolean') return parseBoolean(String(value))
  if (isList(param) && !Array.isArray(value)) return value === '' || value === null ? [] : [String(value)]
  return value as ScriptParam['default']
}

/** How many files a card takes: "1 arquivo", "2 a 4 arquivos"… */
export function textoDaFaixa(t: Translate, tn: TranslatePlural, min: number, max: number | null): string {
  if (max === null)
    return min <= 0 ? t('laboratorio.faixa.qualquer') : t('laboratorio.faixa.ou_mais', { n: number(min) })
  if (min === max) return tn('laboratorio.faixa.exata', min, { n: number(min) })
  return t('laboratorio.faixa.intervalo', { min: number(min), max: number(max) })
}

function isList({ type }: ScriptParam): boolean {
  return type === 'multiselect' || type === 'columns'
}

function isNumeric({ type }: ScriptParam): boolean {
  return type === 'number' || type === 'integer'
}
