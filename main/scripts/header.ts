/*
 * Turns the #' directives at the top of an R card into typed fields. The text is first split into
 * pairs of canonical key and raw value, then each pair is handled by its key; inputs and
 * parameters are split further at their bars, and what follows their fixed columns is read as
 * key=value extras. One faults array is passed down through these steps and appended to, so a
 * caller who wants the faults hands in its own. Bad input leaves a field out or falls back to a
 * default, and doesn't stop the rest of the header from being read.
 */
import type { ScriptCategory } from '../../shared/constants'
import type { HeaderFault, ParamType, ScriptInputs, ScriptOption, ScriptParam } from '../../shared/scripts'
import { parseBoolean } from '../../shared/values'
import { log, t } from '../app'
import {
  comModelos,
  distinct,
  flatten,
  MAX_MODELS,
  MODEL_ID_RE,
  normalizeCategory,
  normalizeId,
  normalizeParamType,
  PACKAGE_NAME_RE,
  PARAM_NAME_RE,
  PYTHON_PACKAGE_NAME_RE,
  parseKinds,
  parseList,
  parseMaxCount,
  parseMinCount,
  parseNumber,
  plain,
  warnOnce,
  wholeMinutes,
} from './values'

/** What a card's header declares; a field that it doesn't declare validly is absent. */
export interface ScriptHeader {
  id?: string
  title?: string
  category?: ScriptCategory
  summary?: string
  description?: string
  packages?: string[]
  optionalPackages?: string[]
  pythonPackages?: string[]
  optionalPythonPackages?: string[]
  inputs?: ScriptInputs
  /**
   * An empty list declares that the card takes no parameters; an absent field says nothing, so
   * that the catalogue's entry can still count.
   */
  params?: ScriptParam[]
  tags?: string[]
  estimatedTime?: string
  tempoLimiteMin?: number
  references?: string[]
  derivedFrom?: string
}

/**
 * Words are compared after canonicalKey has stripped them, so they must be lower-case ASCII
 * letters or digits without separators. A word listed under two keys would go to the later one.
 */
const KEY_WORDS = {
  id: 'id identificador',
  title: 'title titulo nome',
  category: 'category categoria',
  summary: 'summary resumo',
  description: 'description descricao detalhes',
  packages: 'packages pacotes',
  optionalPackages: 'optionalpackages pacotesopcionais',
  pythonPackages: 'pythonpackages pacotespython modulospython',
  optionalPythonPackages: 'optionalpythonpackages pacotespythonopcionais modulospythonopcionais',
  tempoLimiteMin: 'tempolimitemin tempolimite timelimitmin',
  inputs: 'inputs input entradas entrada',
  param: 'param parametro',
  params: 'params parametros',
  tags: 'tags etiquetas palavraschave',
  models: 'models model modelos modelo',
  estimatedTime: 'estimatedtime tempoestimado tempo',
  references: 'references referencias',
  derivedFrom: 'derivedfrom derivadode origem',
}
export type HeaderKey = keyof typeof KEY_WORDS

const HEADER_KEY_ALIASES: ReadonlyMap<string, HeaderKey> = new Map(
  Object.entries(KEY_WORDS).flatMap(([key, words]) =>
    words.split(' ').map((word): [string, HeaderKey] => [word, key as HeaderKey]),
  ),
)

/**
 * Keys start with an ASCII letter and hold no accents. The s flag lets the value contain a stray
 * carriage return, which splitting at line feeds leaves in the line and a plain dot wouldn't
 * match.
 */
export const DIRECTIVE_RE = /^\s*#'\s*([A-Za-z][\w.-]*)\s*:\s?(.*)$/s
const EMPTY_MARKERS = ['', '-', 'none', 'nenhum', 'nenhuma', 'nada', '[]', 'null']

/**
 * Case and punctuation don't count: "Optional-Packages" becomes optionalpackages and then
 * optionalPackages. An unknown key comes back in its stripped form, not as an error.
 */
export function canonicalKey(key: string): string {
  const word = key.toLowerCase().replace(/[^a-z0-9]/g, '')
  return HEADER_KEY_ALIASES.get(word) ?? word
}

/** The header's directives in file order, each value with its continuation lines. */
export function readHeaderDirectives(code: string): [key: string, value: string][] {
  const directives: [string, string][] = []
  let current: [string, string] | null = null
  for (const line of code.split(/\r?\n/)) {
    const text = line.trim()
    // A blank line ends the current directive but not the header; the first line that is neither
    // blank nor a comment ends that.
    if (!text) {
      current = null
      continue
    }
    if (!text.startsWith('#')) break
    const directive = DIRECTIVE_RE.exec(line)
    // Tested before continuation, so a continuation line that itself reads like "word: text"
    // starts a new directive.
    if (directive) {
      current = [canonicalKey(directive[1]!), directive[2]!.trim()]
      directives.push(current)
    } else if (text.startsWith("#'")) {
      const more = text.slice(2).trim()
      // current is the same pair that already stands in directives, so the text is added there in
      // place. The line break is kept for description and references, which need it.
      if (current && more) current[1] += `\n${more}`
    } else {
      current = null
    }
  }
  return directives
}

/** @param faults Gets what the header holds and doesn't count. */
export function parseScriptHeader(code: unknown, faults: HeaderFault[] = []): ScriptHeader {
  const header: ScriptHeader = {}
  if (typeof code !== 'string') return header

  const params: ScriptParam[] = []
  const references: string[] = []
  const models: string[] = []
  let declaresNoParams = false

  // A directive with a blank value is neither logged nor reported as a fault.
  const leaveOut = (key: string, raw: string, hint?: string) => {
    malformed(key, raw, hint)
    if (flatten(raw)) faults.push({ text: `${key}: ${flatten(raw)}`, reason: 'value' })
  }

  /** Sets the field unless the value gives nothing, which is told when it isn't simply blank. */
  const take = <K extends keyof ScriptHeader>(field: K, raw: string, value: ScriptHeader[K] | undefined) => {
    // An empty list counts as nothing: "packages: 9bad" leaves packages absent instead of
    // declaring that none are needed.
    if (value === undefined || (Array.isArray(value) && value.length === 0)) leaveOut(field, raw)
    else header[field] = value
  }

  for (const [key, value] of readHeaderDirectives(code)) {
    const line = flatten(value)
    switch (key as HeaderKey) {
      case 'id':
        take('id', value, normalizeId(line))
        break
      case 'derivedFrom':
        take('derivedFrom', value, normalizeId(line))
        break
      case 'category':
        take('category', value, normalizeCategory(line))
        break
      case 'title':
        // A blank title gives an empty string here, so || keeps the one read before it.
        header.title = line.slice(0, 200) || header.title
        break
      case 'summary':
        header.summary = line.slice(0, 600) || header.summary
        break
      case 'description':
        // Takes value rather than line, as flattening would lose the breaks between paragraphs.
        header.description = value.trim().slice(0, 8000) || header.description
        break
      case 'estimatedTime':
        header.estimatedTime = line.slice(0, 80) || header.estimatedTime
        break
      case 'packages':
      case 'optionalPackages':
        // The cast just picks one of two fields of the same type; at run time key still names the
        // right one.
        take(key as 'packages', value, namesLike(PACKAGE_NAME_RE, value))
        break
      case 'pythonPackages':
      case 'optionalPythonPackages':
        take(key as 'pythonPackages', value, namesLike(PYTHON_PACKAGE_NAME_RE, value))
        break
      case 'inputs':
        header.inputs = parseInputsSpec(value, faults) ?? header.inputs
        break
      case 'param': {
        const param = parseParamLine(value, faults)
        // parseParamLine has already added the fault for a bad name, so this step just logs;
        // leaveOut would report it twice.
        if (param) params.push(param)
        else malformed('param', value)
        break
      }
      case 'params':
        if (EMPTY_MARKERS.includes(line.toLowerCase())) declaresNoParams = true
        else leaveOut('params', value, ' (use uma linha "param:" por parâmetro)')
        break
      case 'tags': {
        const tags = parseList(value).map((tag) => tag.slice(0, 40))
        if (tags.length) header.tags = tags.slice(0, 20)
        break
      }
      case 'models': {
        const ids = namesLike(MODEL_ID_RE, value)
        if (ids.length) models.push(...ids)
        else leaveOut('models', value)
        break
      }
      case 'tempoLimiteMin': {
        // Reads the number at the start and lets a unit follow: "719,5 minutos" becomes 719.5 and
        // is then made whole. Text before the number gives no match, and an earlier limit stays.
        const minutes = /^\d*\.?\d+/.exec(line.replace(',', '.'))
        header.tempoLimiteMin =
          wholeMinutes(minutes ? Number(minutes[0]) : undefined) ?? header.tempoLimiteMin
        break
      }
      case 'references':
        // Each line of the value is one reference; blank ones and repeats go after the loop.
        references.push(...value.split('\n').map((reference) => reference.trim().slice(0, 400)))
        break
      default:
        log.debug(`[scripts] Chave de cabeçalho ignorada: "${key}".`)
        // Authors write other things there too; only inputs and parameters have bars.
        if (line.includes('|')) faults.push({ text: `${key}: ${line}`, reason: 'key' })
    }
  }

  for (const text of lateDirectives(code)) faults.push({ text, reason: 'late' })

  // The field is set for an empty list just when the header says so, since a header without param
  // lines must stay silent on them.
  if (params.length || declaresNoParams) header.params = params
  const cited = distinct(references.filter(Boolean)).slice(0, 40)
  if (cited.length) header.references = cited
  const ids = distinct(models).slice(0, MAX_MODELS)
  // Done after the loop, so the result doesn't depend on whether models or tags came first in the
  // file.
  if (ids.length) header.tags = comModelos(ids, header.tags ?? [])
  return dropAbsent(header)
}

/**
 * Assignments such as the title's can store undefined under a key; removing those keys makes
 * "absent" hold literally.
 */
function dropAbsent(header: ScriptHeader): ScriptHeader {
  return Object.fromEntries(Object.entries(header).filter(([, value]) => value !== undefined))
}

/**
 * Names that don't fit are dropped without a fault as long as one is left: "lme4, 9bad" gives
 * lme4.
 */
function namesLike(pattern: RegExp, value: string): string[] {
  return parseList(value).filter((name) => pattern.test(name))
}

/** Those that stand behind the first line of code. */
function lateDirectives(code: string): string[] {
  const lines = code.split(/\r?\n/)
  // Gives -1 when the text is all comments and blanks, in which case nothing can be late.
  const start = lines.findIndex((line) => line.trim() && !line.trim().startsWith('#'))
  return start < 0
    ? []
    : lines.slice(start).flatMap((line) => {
        const [, key = '', value = ''] = DIRECTIVE_RE.exec(line) ?? []
        // Both a bar and a known key are required, so documentation comments further down, such as
        // "#' title: x", aren't reported.
        return value.includes('|') && canonicalKey(key) in KEY_WORDS ? `${key}: ${value.trim()}` : []
      })
}

/** A choice that isn't offered can't be taken back either. */
function amongOptions(value: ScriptParam['default'], options?: ScriptOption[]): ScriptParam['default'] {
  if (!options?.length) return value
  const offered = (item: unknown) => options.some((option) => option.value === item)
  if (!Array.isArray(value)) return offered(value) ? value : undefined
  const known = value.filter(offered)
  return known.length > 0 ? known : undefined
}

function malformed(key: string, value: string, hint = ''): void {
  const text = flatten(value)
  if (text) warnOnce(`[scripts] Campo "${key}" ignorado por estar malformado${hint}: "${text}".`)
}

/** "nifti, dicom | 1 | * | Label | help=…" */
export function parseInputsSpec(text: string, faults: HeaderFault[] = []): ScriptInputs | undefined {
  const line = flatten(text)
  if (!line) return undefined
  const fields = line.split('|').map((field) => field.trim())
  const kinds = parseKinds(fields[0] ?? '', (text) => faults.push({ text, reason: 'value' }))
  // The minimum is read first because the maximum depends on it: "2 | 1" ends as min 2 and max 2.
  const min = parseMinCount(fields[1])
  // Everything behind the label is joined again, so a help text may hold bars.
  const extras = parseExtras(fields.slice(4).join('|'), faults)
  return {
    kinds,
    min,
    max: parseMaxCount(fields[2], min),
    label: fields[3]?.slice(0, 160) || defaultInputLabel(kinds),
    ...(extras.help ? { help: extras.help } : {}),
  }
}

export function defaultInputLabel(kinds: string[]): string {
  return kinds.length
    ? t('biblioteca.entrada.tipos', { tipos: kinds.join(', ') })
    : t('biblioteca.entrada.padrao')
}

/** "name | Label | type | default | min=0, max=1, help=…"; a label may hold vertical bars. */
export function parseParamLine(text: string, faults: HeaderFault[] = []): ScriptParam | undefined {
  const line = flatten(text)
  if (!line) return undefined
  const fields = line.split('|').map((field) => field.trim())
  const name = fields[0]!
  // Without a valid name the whole parameter is dropped; the other mistakes below still leave a
  // usable one.
  if (!PARAM_NAME_RE.test(name)) {
    warnOnce(`[scripts] Nome de parâmetro inválido no cabeçalho: "${name}".`)
    faults.push({ text: `param: ${line}`, reason: 'name' })
    return undefined
  }

  // The first field from the third on that names a type marks where the label ends. In "x | A | B
  // | inteiro | 3,9" that is index 3, so the label is "A | B" and the default is 3.
  const found = fields.findIndex((field, i) => i >= 2 && normalizeParamType(field) !== undefined)
  // If no field names a type, the third is taken as the type's place. Text there is reported as
  // unknown, while a blank or missing one quietly means string.
  const typeAt = found < 0 ? 2 : found
  const typeText = fields[typeAt] ?? ''
  const type = normalizeParamType(typeText)
  if (!type && typeText) {
    warnOnce(`[scripts] Tipo de parâmetro desconhecido em "${name}": "${typeText}" — usando texto.`)
    faults.push({ text: `param: ${line}`, reason: 'type' })
  }

  const label = fields.slice(1, typeAt).join(' | ').trim() || name
  const { help, options, min, max, step, required } = parseExtras(fields.slice(typeAt + 2).join('|'), faults)
  const defaultText = fields[typeAt + 1] ?? ''
  // Options are needed first, since the default must be the value of one and not its label: with
  // "a:Alfa", a default of Alfa is refused.
  const defaultValue = amongOptions(parseDefaultValue(type ?? 'string', defaultText), options)
  if (defaultValue === undefined && defaultText) faults.push({ text: `param: ${line}`, reason: 'option' })
  // Optional keys are left out rather than set to undefined. Bounds are compared with undefined so
  // that a min of 0 is kept.
  return {
    name,
    label: label.slice(0, 160),
    type: type ?? 'string',
    ...(options?.length ? { options } : {}),
    ...(help ? { help } : {}),
    ...(min !== undefined ? { min } : {}),
    ...(max !== undefined ? { max } : {}),
    ...(step !== undefined ? { step } : {}),
    ...(required !== undefined ? { required } : {}),
    ...(defaultValue !== undefined ? { default: defaultValue } : {}),
  }
}

type Extras = Pick<ScriptParam, 'help' | 'options' | 'min' | 'max' | 'step' | 'required'>

/**
 * A key counts at the start or behind a comma, so the comma in "help=Escolha, com calma" stays
 * part of the text. A new key needs a case in applyExtra too. The g flag is required by matchAll.
 */
const EXTRA_KEY_PATTERN =
  /(?:^|,)\s*(help|ajuda|options|op[cç][oõ]es|min|m[ií]nimo|max|m[aá]ximo|step|passo|required|obrigat[oó]rio)\s*=/gi

function parseExtras(text: string, faults: HeaderFault[]): Extras {
  const extras: Extras = {}
  const trimmed = text.trim()
  if (!trimmed) return extras

  const keys = [...trimmed.matchAll(EXTRA_KEY_PATTERN)]
  if (keys.length === 0) {
    if (/^(required|obrigatorio)$/.test(plain(trimmed))) extras.required = true
    else {
      warnOnce(`[scripts] Trecho de cabeçalho ignorado (esperado chave=valor): "${trimmed}".`)
      faults.push({ text: trimmed, reason: 'value' })
    }
    return extras
  }

  // Finds the bare flag between commas; "required=…" doesn't match here. It runs before the loop,
  // so an explicit value can still override it.
  if (/(^|,)\s*(required|obrigatorio)\s*(,|$)/.test(plain(trimmed))) extras.required = true
  keys.forEach((match, i) => {
    // A value runs up to the next key's match, which includes its comma. That keeps decimal
    // commas: in "max=1, passo=0,05" the values are "1" and "0,05". For the last key the end is
    // undefined and slice goes to the end.
    const value = trimmed.slice(match.index + match[0].length, keys[i + 1]?.index).trim()
    const key = plain(match[1]!)
    applyExtra(extras, key, value)
    // The prefixes min and max cover the Portuguese forms as well.
    if (/^(min|max|step|passo)/.test(key) && parseNumber(value) === undefined)
      faults.push({ text: `${key}=${value}`, reason: 'value' })
  })
  return extras
}

function applyExtra(extras: Extras, key: string, value: string): void {
  const number = parseNumber(value)
  switch (key) {
    case 'help':
    case 'ajuda':
      if (value) extras.help = value.slice(0, 400)
      break
    case 'options':
    case 'opcoes':
      extras.options = parseOptions(value)
      break
    case 'min':
    case 'minimo':
      extras.min = number ?? extras.min
      break
    case 'max':
    case 'maximo':
      extras.max = number ?? extras.max
      break
    case 'step':
    case 'passo':
      if (number !== undefined && number > 0) extras.step = number
      break
    default:
      // Reached by the keys that EXTRA_KEY_PATTERN admits and no case names, which are the two for
      // required. A new key without a case would land here and be read as a yes or no.
      extras.required = parseBoolean(value) ?? extras.required
  }
}

/** "a:Alfa, b:Beta"; with labels, only a comma before the next "value:" separates, so labels may hold commas. */
export function parseOptions(text: string): ScriptOption[] {
  const token = '[A-Za-z0-9_][\\w.+-]*:'
  // Decides for the whole text: one "value:" at the start or behind a comma is enough. "a:Um,
  // dois, b:Três" then splits once, before b, while "1, 2, 3" splits at each comma.
  const labelled = new RegExp(`(^|,)\\s*${token}`).test(text)
  const options = new Map<string, ScriptOption>()
  for (const item of text.split(labelled ? new RegExp(`,(?=\\s*${token})`) : ',')) {
    const colon = item.indexOf(':')
    const value = (colon < 0 ? item : item.slice(0, colon)).trim()
    const label = colon < 0 ? '' : item.slice(colon + 1).trim()
    // The first of two equal values wins. An option without a label, or with a blank one, shows
    // its value.
    if (value && !options.has(value)) {
      options.set(value, { value: value.slice(0, 120), label: (label || value).slice(0, 160) })
    }
  }
  return [...options.values()]
}

/**
 * Returns undefined both for a blank text and for one that doesn't fit the type; the caller tells
 * them apart by the text.
 */
export function parseDefaultValue(type: ParamType, text: string): ScriptParam['default'] {
  const value = text.trim()
  if (!value) return undefined
  switch (type) {
    case 'number':
      return parseNumber(value)
    case 'integer': {
      const number = parseNumber(value)
      // Cuts towards zero instead of rounding: 3,9 becomes 3 and -3,9 becomes -3.
      return number === undefined ? undefined : Math.trunc(number)
    }
    case 'boolean':
      return parseBoolean(value)
    case 'multiselect':
    case 'columns': {
      const items = parseList(value)
      return items.length ? items : undefined
    }
    default:
      return value.slice(0, 400)
  }
}
