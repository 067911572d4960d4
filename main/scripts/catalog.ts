/*
 * Reads a catalogue of cards from a JSON file into entries whose fields have been checked, and
 * turns a card's metadata into the same shape for storing. The text is parsed, the list is found
 * in it, and each record then passes through the normalizers. A field that can't be used is
 * usually left undefined without harming its neighbours. An entry is lost only when it has no
 * valid id or an earlier one has the same. Problems with the file itself are returned as a state
 * and not thrown.
 */
import { existsSync, readFileSync } from 'node:fs'
import type { ScriptCategory } from '../../shared/constants'
import { messageOf } from '../../shared/result'
import type { ParamType, RScriptMeta, ScriptInputs, ScriptOption, ScriptParam } from '../../shared/scripts'
import { isRecord, trimmed } from '../../shared/values'
import { log } from '../app'
import {
  defaultInputLabel,
  parseDefaultValue,
  parseInputsSpec,
  parseOptions,
  parseParamLine,
  type ScriptHeader,
} from './header'
import {
  distinct,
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
  warnOnce,
  wholeMinutes,
} from './values'

/** One entry of a `catalog.json`: what a card's header leaves out is taken from here. */
export interface ScriptCatalogEntry extends Omit<ScriptHeader, 'id' | 'category'> {
  id: string
  category?: string
  models?: string[]
  updatedAt?: string
}

/**
 * An `unusable` file exists but could not be read or understood, which is not the same as a
 * catalogue with no entries.
 */
export type Catalog =
  { state: 'missing' } | { state: 'unusable' } | { state: 'read'; entries: ScriptCatalogEntry[] }

type Fields = Record<string, unknown>

export function readCatalogFile(path: string): Catalog {
  if (!existsSync(path)) return { state: 'missing' }
  let text: string
  try {
    // `JSON.parse` fails on a leading byte order mark, so it is taken off first.
    text = readFileSync(path, 'utf8').replace(/^\uFEFF/, '')
  } catch (error) {
    log.error(`[scripts] Falha ao ler "${path}": ${messageOf(error)}`)
    return { state: 'unusable' }
  }
  // A blank file counts as an empty catalogue, although `JSON.parse` would reject it.
  if (!text.trim()) return { state: 'read', entries: [] }

  let parsed: unknown
  try {
    parsed = JSON.parse(text)
  } catch (error) {
    log.error(`[scripts] JSON inválido em "${path}": ${messageOf(error)}`)
    return { state: 'unusable' }
  }
  // The list may be the whole document or stand under `scripts` or `items`. When both are arrays
  // `scripts` wins; when neither is, the check below reports the format.
  const items = isRecord(parsed) ? [parsed.scripts, parsed.items].find(Array.isArray) : parsed
  if (!Array.isArray(items)) {
    log.error(`[scripts] Formato inesperado em "${path}": esperava uma lista de scripts.`)
    return { state: 'unusable' }
  }
  return { state: 'read', entries: distinctEntries(items) }
}

/**
 * Ids are compared after normalizing, so two spellings that come to the same id are duplicates.
 * The map keeps the order of the file. Items that aren't records are passed over without a
 * warning.
 */
function distinctEntries(items: unknown[]): ScriptCatalogEntry[] {
  const entries = new Map<string, ScriptCatalogEntry>()
  for (const item of items.filter(isRecord)) {
    const entry = normalizeCatalogEntry(item)
    if (!entry) warnOnce('[scripts] Entrada de catálogo sem identificador válido foi ignorada.')
    else if (!entries.has(entry.id)) entries.set(entry.id, entry)
    else warnOnce(`[scripts] Entrada duplicada no catálogo: "${entry.id}" — a primeira foi mantida.`)
  }
  return [...entries.values()]
}

/**
 * Lists are filtered name by name, so one invalid package name doesn't cost the others. Models are
 * cut to their limit after that, so invalid or repeated ones don't use up places.
 */
function normalizeCatalogEntry(item: Fields): ScriptCatalogEntry | undefined {
  const id = normalizeId(item.id)
  if (!id) return undefined
  return {
    id,
    title: textOf(item.title, 200),
    category: textOf(item.category, 200),
    summary: textOf(item.summary, 600),
    description: textOf(item.description, 8000),
    packages: namesOf(item.packages, PACKAGE_NAME_RE),
    optionalPackages: namesOf(item.optionalPackages, PACKAGE_NAME_RE),
    pythonPackages: namesOf(item.pythonPackages, PYTHON_PACKAGE_NAME_RE),
    optionalPythonPackages: namesOf(item.optionalPythonPackages, PYTHON_PACKAGE_NAME_RE),
    inputs: normalizeInputs(item.inputs),
    params: normalizeParams(item.params),
    estimatedTime: textOf(item.estimatedTime, 80),
    tempoLimiteMin: wholeMinutes(parseNumber(item.tempoLimiteMin)),
    tags: namesOf(item.tags),
    models: namesOf(item.models, MODEL_ID_RE)?.slice(0, MAX_MODELS),
    derivedFrom: normalizeId(item.derivedFrom),
    references: namesOf(item.references),
    updatedAt: textOf(item.updatedAt, 100),
  }
}

/**
 * Blank text becomes undefined and not an empty string, which lets callers fall back with `??`.
 */
function textOf(value: unknown, limit: number): string | undefined {
  return trimmed(value).slice(0, limit) || undefined
}

/** The distinct texts of an array or of a written list; nothing when none remain. */
function namesOf(value: unknown, pattern = /./s): string[] | undefined {
  // Anything but an array or a string yields no names. Where no pattern is passed, as for tags and
  // references, any text that isn't empty will do.
  const items = Array.isArray(value)
    ? value.filter((item) => typeof item === 'string').map((item) => item.trim())
    : typeof value === 'string'
      ? parseList(value)
      : []
  const names = distinct(items.filter((name) => name && pattern.test(name)))
  return names.length ? names : undefined
}

function normalizeInputs(value: unknown): ScriptInputs | undefined {
  if (typeof value === 'string') return parseInputsSpec(value)
  if (!isRecord(value)) return undefined
  // A list of kinds is joined with commas so that one parser serves both ways of writing them.
  const words = Array.isArray(value.kinds)
    ? value.kinds.filter((kind) => typeof kind === 'string').join(',')
    : value.kinds
  const kinds = typeof words === 'string' ? parseKinds(words) : []
  // Has to be known before the maximum, which is parsed with it.
  const min = parseMinCount(value.min)
  const help = textOf(value.help, 400)
  return {
    kinds,
    min,
    max: parseMaxCount(value.max, min),
    label: textOf(value.label, 160) ?? defaultInputLabel(kinds),
    ...(help ? { help } : {}),
  }
}

function normalizeParams(value: unknown): ScriptParam[] | undefined {
  if (!Array.isArray(value)) return undefined
  // Written lines and records may be mixed in one list. Those that give no parameter drop out, and
  // the rest keep their order.
  const params = value
    .map((item) =>
      typeof item === 'string' ? parseParamLine(item) : isRecord(item) ? normalizeParam(item) : undefined,
    )
    .filter((param) => param !== undefined)
  return params.length ? params : undefined
}

function normalizeParam(item: Fields): ScriptParam | undefined {
  const name = textOf(item.name, 1000) ?? ''
  if (!PARAM_NAME_RE.test(name)) {
    warnOnce(`[scripts] Parâmetro do catálogo ignorado (nome inválido): "${name}".`)
    return undefined
  }
  // A missing or unknown type becomes `string`, so the parameter survives it. The default value
  // further down is read according to this type.
  const type = (typeof item.type === 'string' && normalizeParamType(item.type)) || 'string'
  const step = parseNumber(item.step)
  // Typed by the keys of `ScriptParam` so that a field added there won't compile until it is
  // handled here, even an optional one.
  const param: Record<keyof ScriptParam, unknown> = {
    name,
    label: textOf(item.label, 160) ?? name,
    type,
    options: normalizeOptions(item.options),
    help: textOf(item.help, 400),
    min: parseNumber(item.min),
    max: parseNumber(item.max),
    step: step !== undefined && step > 0 ? step : undefined,
    required: typeof item.required === 'boolean' ? item.required : undefined,
    default: normalizeDefault(type, item.default),
  }
  // Keys without a value are removed, not left as undefined. The cast is needed because
  // `Object.fromEntries` loses the types of the fields.
  return Object.fromEntries(
    Object.entries(param).filter(([, value]) => value !== undefined),
  ) as unknown as ScriptParam
}

function normalizeOptions(value: unknown): ScriptOption[] | undefined {
  if (typeof value === 'string') return parseOptions(value)
  if (!Array.isArray(value)) return undefined
  const options = value.map((item): ScriptOption => {
    // A bare text serves as both value and label, each with its own limit: 150 characters give a
    // value of 120 and a label of 150.
    if (!isRecord(item)) return { value: textOf(item, 120) ?? '', label: textOf(item, 160) ?? '' }
    // `id` stands in for a missing `value`, and the value for a missing label.
    const own = textOf(item.value, 120) ?? textOf(item.id, 120) ?? ''
    return { value: own, label: textOf(item.label, 160) ?? own }
  })
  // An option with a label but no value can't be told apart when chosen, so it is dropped.
  const given = options.filter((option) => option.value)
  return given.length ? given : undefined
}

/**
 * Brings a default into line with the parameter's type. Undefined means that there is no usable
 * default, and the caller then leaves the key out.
 */
function normalizeDefault(type: ParamType, value: unknown): ScriptParam['default'] {
  if (Array.isArray(value)) {
    // Only the two types that hold several values accept a list, and an empty one counts as no
    // default.
    const items = value.filter((item) => typeof item === 'string')
    return (type === 'multiselect' || type === 'columns') && items.length ? items : undefined
  }
  if (typeof value === 'boolean') {
    if (type === 'boolean') return value
    // True or false says nothing about a number. Other types get it as the text "true" or "false".
    return type === 'number' || type === 'integer' ? undefined : parseDefaultValue(type, String(value))
  }
  if (typeof value === 'number') {
    // For a boolean 0 is false and any other number true. Elsewhere 5 is treated just like the
    // written "5".
    return type === 'boolean' ? value !== 0 : parseDefaultValue(type, String(value))
  }
  return typeof value === 'string' ? parseDefaultValue(type, value) : undefined
}

/** A card's metadata as the catalogue of the user's cards keeps it. */
export function toCatalogEntry(meta: RScriptMeta): ScriptCatalogEntry {
  const { id, title, category, summary, description, packages, inputs, params, tags } = meta
  const entry: ScriptCatalogEntry = {
    id,
    title,
    category,
    summary,
    description,
    packages: [...packages],
    inputs: structuredClone(inputs),
    params: structuredClone(params),
    tags: [...tags],
    optionalPackages: meta.optionalPackages,
    pythonPackages: meta.pythonPackages,
    optionalPythonPackages: meta.optionalPythonPackages,
    estimatedTime: meta.estimatedTime,
    tempoLimiteMin: meta.tempoLimiteMin,
    derivedFrom: meta.derivedFrom,
    references: meta.references,
    updatedAt: meta.updatedAt,
  }
  // The round trip through JSON drops the undefined fields and copies the arrays still shared with
  // `meta`, so changing the entry later can't alter the card.
  return JSON.parse(JSON.stringify(entry))
}

/**
 * The entry keeps its category as written; it is matched to a known one only when asked for here.
 */
export function categoryOf(entry: ScriptCatalogEntry | undefined): ScriptCategory | undefined {
  return entry?.category ? normalizeCategory(entry.category) : undefined
}
