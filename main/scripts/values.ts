import { SCRIPT_CATEGORIES, type ScriptCategory } from '../../shared/constants'
import { IMAGE_KINDS, type ImageKind } from '../../shared/files'
import { PARAM_TYPES, type ParamType } from '../../shared/scripts'
import { numberIn } from '../../shared/values'
import { log } from '../app'

/*
 * The small grammars that a card's header and its catalogue entry share.
 */

export const ID_RE = /^[a-z0-9][a-z0-9-]{1,60}$/
export const MAX_ID_LENGTH = 61
export const PARAM_NAME_RE = /^[A-Za-z][A-Za-z0-9._]{0,63}$/
export const PACKAGE_NAME_RE = PARAM_NAME_RE
export const PYTHON_PACKAGE_NAME_RE = /^[A-Za-z][A-Za-z0-9._-]{0,63}$/
export const MODEL_ID_RE = /^(?!-)[a-z0-9-]{1,64}(?<!-)$/
export const MAX_MODELS = 8
const MAX_WARN_MEMORY = 500

const CATEGORY_ALIASES = aliases({
  preparacao: 'preparo preparacao-de-dados',
  qualidade: 'qc controle-de-qualidade',
  imagem: 'imagens processamento-de-imagem manipulacao-de-imagem',
  descritiva: 'descritivas exploratoria',
  estatistica: 'estatisticas inferencia',
  bayesiana: 'bayes bayesiano',
  'machine-learning': 'ml aprendizado-de-maquina',
  'aprendizado-profundo': 'deep-learning cnn torch rede-neural',
  sinais: 'eeg series-temporais',
  relatorio: 'relatorios report',
} satisfies Record<ScriptCategory, string>)

// "meg" stands for the recordings that the EEG cards read, so no token gives the kind "meg".
const KIND_ALIASES = aliases({
  nifti: 'nifti nii volume mri',
  dicom: 'dicom dcm',
  eeg: 'eeg meg ieeg sinal edf',
  raster: 'raster imagem png',
  table: 'table tabela tsv csv',
  json: 'json metadados',
  text: 'text texto txt',
  archive: 'archive arquivo zip',
  unknown: 'unknown qualquer',
} satisfies Partial<Record<ImageKind, string>>)

const PARAM_TYPE_ALIASES = aliases({
  string: 'texto character chr',
  number: 'numero numeric double real',
  integer: 'inteiro int',
  boolean: 'booleano logico logical bool',
  select: 'selecao escolha enum',
  multiselect: 'multiselecao multipla',
  column: 'coluna',
  columns: 'colunas',
} satisfies Record<ParamType, string>)

function aliases<T extends string>(table: Partial<Record<T, string>>): ReadonlyMap<string, T> {
  return new Map(
    Object.entries<string | undefined>(table).flatMap(([value, words]) =>
      (words ?? '').split(' ').map((word): [string, T] => [word, value as T]),
    ),
  )
}

export function plain(text: string): string {
  return text
    .normalize('NFD')
    .replace(/\p{Mn}/gu, '')
    .trim()
    .toLowerCase()
}

/** One line: every run of white space that holds a line feed becomes one blank. */
export function flatten(text: string): string {
  return text.replace(/\s+/g, (blanks) => (blanks.includes('\n') ? ' ' : blanks)).trim()
}

export function distinct<T>(items: T[]): T[] {
  return [...new Set(items)]
}

export function normalizeId(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const id = value.trim()
  return ID_RE.test(id) ? id : undefined
}

export function normalizeCategory(value: string): ScriptCategory | undefined {
  const word = plain(value).replace(/[\s_]+/g, '-')
  return SCRIPT_CATEGORIES.find((category) => category.value === word)?.value ?? CATEGORY_ALIASES.get(word)
}

export function normalizeParamType(value: string): ParamType | undefined {
  const word = plain(value)
  return PARAM_TYPES.find((type) => type === word) ?? PARAM_TYPE_ALIASES.get(word)
}

export function parseKinds(text: string, onUnknown?: (token: string) => void): ImageKind[] {
  const kinds: ImageKind[] = []
  for (const token of text.split(',').map((item) => item.trim())) {
    if (!token) continue
    const word = plain(token)
    const kind = KIND_ALIASES.get(word) ?? IMAGE_KINDS.find((name) => name === word)
    if (kind) kinds.push(kind)
    else {
      warnOnce(`[scripts] Tipo de entrada desconhecido no cabeçalho: "${token}".`)
      onUnknown?.(token)
    }
  }
  return distinct(kinds)
}

export function parseList(text: string): string[] {
  return distinct(
    text
      .split(/[,;\n]/)
      .map((item) => item.trim())
      .filter(Boolean),
  )
}

export function parseNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value !== 'string') return undefined
  let text = value.trim()
  if (!text.includes('.') && text.split(',').length === 2) text = text.replace(',', '.')
  return numberIn(text) ?? undefined
}

export function parseMinCount(value: unknown): number {
  const count = Math.trunc(parseNumber(value) ?? 1)
  return count < 0 ? 1 : count
}

/** null: no upper bound. */
export function parseMaxCount(value: unknown, min: number): number | null {
  const count = Math.trunc(parseNumber(value) ?? 0)
  return count > 0 ? Math.max(count, min) : null
}

/** The last step of a whole-minute limit: what lies outside 1 to 720 before rounding is refused. */
export function wholeMinutes(value: number | undefined): number | undefined {
  return value !== undefined && value >= 1 && value <= 720 ? Math.floor(value + 0.5) : undefined
}

/** A card's tags begin with its models' ids. */
export function comModelos(models: string[], tags: string[]): string[] {
  const ids = new Set(models)
  return [...models, ...tags.filter((tag) => !ids.has(tag.trim().toLowerCase()))].slice(0, 20)
}

const warned = new Set<string>()

/** A card is read again and again; each fault of it is told once. */
export function warnOnce(message: string): void {
  if (warned.has(message)) return
  if (warned.size >= MAX_WARN_MEMORY) warned.clear()
  warned.add(message)
  log.warn(message)
}
