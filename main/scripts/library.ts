/*
 * Lists and reads the analysis cards of two folders, the packaged one and the user's. For a
 * listing, each folder is condensed into a fingerprint; if it differs from the cached one, the
 * catalogue and the heads of all card files are read again and merged into records. The user's
 * cards are then laid over the built-in ones by id, and the whole is sorted. Reading one card
 * checks its id, looks in the user's folder first, and returns the full code with its record and
 * any header faults. The two caches are shared by all callers and dropped when the language
 * changes.
 */
import { closeSync, mkdirSync, openSync, readdirSync, readSync, type Stats, statSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { SCRIPT_CATEGORIES } from '../../shared/constants'
import { type IpcResult, messageOf } from '../../shared/result'
import type { HeaderFault, RScriptMeta, ScriptCode } from '../../shared/scripts'
import { envelope, isPathInside, log, onSettingsChanged, paths, Refusal, t } from '../app'
import { categoryOf, readCatalogFile, type ScriptCatalogEntry } from './catalog'
import { defaultInputLabel, parseScriptHeader } from './header'
import { comModelos, ID_RE, normalizeId, warnOnce } from './values'

/**
 * A file of exactly this size is still read; one byte more is refused.
 */
export const MAX_SCRIPT_BYTES = 2 * 1024 * 1024
export const CATALOG_FILE = 'catalog.json'
const HEADER_READ_BYTES = 32_768
const DEFAULT_CATEGORY = 'preparacao'

export const builtinScriptsDir = () => join(paths.rLibraryDir(), 'scripts')
export const userCatalogPath = () => join(paths.scriptsUserDir(), CATALOG_FILE)

interface CachedFolder {
  /**
   * Compared at each listing, so files changed outside the app are noticed without a watcher.
   */
  fingerprint: string
  scripts: RScriptMeta[]
}
let builtinCache: CachedFolder | null = null
let userCache: CachedFolder | null = null

// A header without an input label of its own gets one in the current language.
onSettingsChanged((next, previous) => {
  if (next.language === previous.language) return
  builtinCache = null
  userCache = null
})

/** After a user's card has been written or removed. */
export function invalidateCache(): void {
  userCache = null
}

/** Every card, built-in and the user's own; the records are shared and must not be changed. */
export function listScripts(): RScriptMeta[] {
  const scripts = new Map(loadBuiltinScripts().map((meta) => [meta.id, meta]))
  for (const meta of loadUserScripts()) {
    if (scripts.has(meta.id)) {
      warnOnce(
        `[scripts] A cópia "${meta.id}" usa o mesmo identificador de um script do catálogo; a versão do pesquisador será exibida.`,
      )
    }
    scripts.set(meta.id, meta)
  }
  // Sorting works in place, so it gets a new array; the cached ones keep their order.
  return sortScripts([...scripts.values()])
}

/**
 * Goes through a full listing, which examines each card file again even when the cache holds.
 */
export function findMeta(id: string): RScriptMeta | undefined {
  return listScripts().find((meta) => meta.id === id)
}

/**
 * Ignores case and accents: "abaco" and "Ábaco" count as equal here, and the id then decides.
 */
const byTitle = new Intl.Collator('pt-BR', { sensitivity: 'base' })
const byId = new Intl.Collator('pt-BR')
const CATEGORY_ORDER = new Map<string, number>(SCRIPT_CATEGORIES.map(({ value }, i) => [value, i]))

function sortScripts(scripts: RScriptMeta[]): RScriptMeta[] {
  // A category that isn't in the shared list sorts behind all those that are.
  const order = (meta: RScriptMeta) => CATEGORY_ORDER.get(meta.category) ?? SCRIPT_CATEGORIES.length
  return scripts.sort(
    (a, b) => order(a) - order(b) || byTitle.compare(a.title, b.title) || byId.compare(a.id, b.id),
  )
}

function loadBuiltinScripts(): RScriptMeta[] {
  const folder = builtinScriptsDir()
  const catalogPath = join(paths.rLibraryDir(), CATALOG_FILE)
  const fingerprint = fingerprintOf(folder, catalogPath)
  if (builtinCache?.fingerprint !== fingerprint) {
    const catalog = readCatalogFile(catalogPath)
    // Without a readable catalogue no built-in card is listed, even if the files are there. The
    // empty result is cached too, so the error is logged again just when the fingerprint changes.
    if (catalog.state !== 'read') {
      const reason = catalog.state === 'missing' ? 'arquivo não encontrado' : 'conteúdo inválido'
      log.error(
        `[scripts] Catálogo empacotado indisponível em "${catalogPath}" (${reason}). Apenas as cópias do pesquisador serão listadas.`,
      )
    }
    const scripts = catalog.state === 'read' ? collectScripts(folder, catalog.entries, true) : []
    builtinCache = { fingerprint, scripts }
  }
  return builtinCache.scripts
}

function loadUserScripts(): RScriptMeta[] {
  const folder = paths.scriptsUserDir()
  const fingerprint = fingerprintOf(folder, userCatalogPath())
  if (userCache?.fingerprint !== fingerprint) {
    const catalog = readCatalogFile(userCatalogPath())
    // A missing catalogue is normal here and passes silently. Even with an unusable one the user's
    // cards stay listed, from their headers.
    if (catalog.state === 'unusable') {
      log.error(
        `[scripts] Catálogo das cópias do pesquisador inválido em "${userCatalogPath()}"; os metadados serão lidos apenas dos cabeçalhos dos arquivos.`,
      )
    }
    const entries = catalog.state === 'read' ? catalog.entries : []
    userCache = { fingerprint, scripts: collectScripts(folder, entries, false) }
  }
  return userCache.scripts
}

function fingerprintOf(folder: string, catalogPath: string): string {
  // Sorted because the order of a directory listing isn't guaranteed, and a different order would
  // look like a change.
  const files = scriptNames(folder).sort()
  return [
    `catalog=${signatureOf(catalogPath)}`,
    ...files.map((name) => `${name}=${signatureOf(join(folder, name))}`),
  ].join('|')
}

function signatureOf(path: string): string {
  const file = examine(path)
  // The fixed word lets a file's appearing or vanishing change the fingerprint, like an edit.
  return file ? `${Math.round(file.mtimeMs)}:${file.size}` : 'ausente'
}

/**
 * Follows links, and gives undefined for whatever can't be examined, such as a link without a
 * target.
 */
function examine(path: string): Stats | undefined {
  try {
    return statSync(path)
  } catch {
    return undefined
  }
}

/**
 * The length check leaves out a file called just ".R". A folder that doesn't exist counts as
 * empty.
 */
function scriptNames(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => name.length > 2 && /\.r$/i.test(name))
  } catch {
    return []
  }
}

/** The card files of a folder by their ids, the first of an id winning. */
export function listScriptFiles(folder: string): Map<string, string> {
  const files = new Map<string, string>()
  for (const name of scriptNames(folder)) {
    // Cuts the two characters of .R or .r, so both spellings lead to the same id.
    const id = name.slice(0, -2)
    if (!ID_RE.test(id)) {
      warnOnce(
        `[scripts] Arquivo "${name}" ignorado: o nome precisa casar com letras minúsculas, números e hífens (2 a 61 caracteres).`,
      )
    } else if (!files.has(id) && examine(join(folder, name))?.isFile()) {
      files.set(id, join(folder, name))
    }
  }
  return files
}

/**
 * The files decide which cards exist and the catalogue just adds data: an entry without a file
 * gives a warning but no card, a file without an entry gives a card.
 */
function collectScripts(folder: string, catalog: ScriptCatalogEntry[], builtin: boolean): RScriptMeta[] {
  const entries = new Map(catalog.map((entry) => [entry.id, entry]))
  const files = listScriptFiles(folder)
  for (const id of entries.keys()) {
    if (!files.has(id)) {
      warnOnce(`[scripts] O catálogo cita "${id}", mas o arquivo "${id}.R" não existe.`)
    }
  }
  return [...files].map(([id, path]) => {
    if (builtin && !entries.has(id)) {
      warnOnce(`[scripts] O arquivo "${basename(path)}" não consta no catálogo empacotado.`)
    }
    return buildMetaFromCode(id, path, builtin, readFileHead(path), entries.get(id))
  })
}

/** The first 32 KiB, without a line that was cut. */
function readFileHead(path: string): string {
  try {
    const file = openSync(path, 'r')
    try {
      const buffer = Buffer.alloc(HEADER_READ_BYTES)
      const length = readSync(file, buffer, 0, HEADER_READ_BYTES, 0)
      const text = decode(buffer.subarray(0, length))
      const lastLine = text.lastIndexOf('\n')
      // A full buffer means the file may go on, so the text is cut behind its last line break;
      // half a directive would otherwise be taken for a whole one. A shorter file is kept entire.
      return length === HEADER_READ_BYTES && lastLine > 0 ? text.slice(0, lastLine + 1) : text
    } finally {
      closeSync(file)
    }
  } catch (error) {
    log.warn(`[scripts] Não foi possível ler "${path}": ${messageOf(error)}`)
    // An unreadable file is treated as having no header, so its card is still listed from the
    // catalogue and the defaults.
    return ''
  }
}

/**
 * Bytes that aren't valid UTF-8 become replacement characters rather than an error.
 */
function decode(bytes: Uint8Array): string {
  return Buffer.from(bytes)
    .toString('utf8')
    .replace(/^\uFEFF/, '')
}

/** Each field comes from the header, else from the catalogue's entry, else is the default. */
export function buildMetaFromCode(
  id: string,
  filePath: string,
  builtin: boolean,
  code: string,
  entry?: ScriptCatalogEntry,
  updatedAt = examine(filePath)?.mtime.toISOString(),
): RScriptMeta {
  const header = parseScriptHeader(code)
  // The file name wins because files are looked up by id; a differing id in the header just causes
  // a warning.
  if (header.id && header.id !== id) {
    warnOnce(
      `[scripts] O cabeçalho de "${basename(filePath)}" declara id "${header.id}", mas o identificador usado é "${id}" (vem do nome do arquivo).`,
    )
  }
  const tags = header.tags ?? entry?.tags ?? []
  const summary = header.summary ?? entry?.summary ?? ''
  const derivedFrom = header.derivedFrom ?? entry?.derivedFrom
  const optional = {
    optionalPackages: header.optionalPackages ?? entry?.optionalPackages,
    pythonPackages: header.pythonPackages ?? entry?.pythonPackages,
    optionalPythonPackages: header.optionalPythonPackages ?? entry?.optionalPythonPackages,
    estimatedTime: header.estimatedTime ?? entry?.estimatedTime,
    tempoLimiteMin: header.tempoLimiteMin ?? entry?.tempoLimiteMin,
    references: header.references ?? entry?.references,
    derivedFrom: derivedFrom === id ? undefined : derivedFrom,
    updatedAt,
  }
  return {
    id,
    title: header.title ?? entry?.title ?? readableId(id),
    category: header.category ?? categoryOf(entry) ?? DEFAULT_CATEGORY,
    summary,
    description: header.description ?? entry?.description ?? summary,
    packages: header.packages ?? entry?.packages ?? [],
    inputs: header.inputs ?? entry?.inputs ?? { kinds: [], min: 0, max: null, label: defaultInputLabel([]) },
    params: header.params ?? entry?.params ?? [],
    tags: entry?.models ? comModelos(entry.models, tags) : tags,
    builtin,
    filePath,
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value !== undefined)),
  }
}

/**
 * For example, "volume-medio" becomes "Volume medio".
 */
function readableId(id: string): string {
  const words = id.replace(/-+/g, ' ').trim()
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** The card's file in a folder, unless a link leads it elsewhere. */
export function resolveScriptFile(folder: string, id: string): string | undefined {
  return [`${id}.R`, `${id}.r`]
    .map((name) => join(folder, name))
    .find((path) => examine(path)?.isFile() && isPathInside(path, folder))
}

export function readScript(id: string): Promise<IpcResult<ScriptCode>> {
  return envelope(() => loadScript(id))
}

/**
 * Throws a Refusal with a code where readScript hands back a result.
 */
export async function loadScript(rawId: string): Promise<ScriptCode> {
  // Must come before any path is built: "../zebra" is refused here and never reaches the disk.
  const id = requireId(rawId)
  const ownFile = resolveScriptFile(paths.scriptsUserDir(), id)
  // The user's file comes first, matching the listing, where it also hides a built-in card of the
  // same id.
  const path = ownFile ?? resolveScriptFile(builtinScriptsDir(), id)
  if (!path) throw new Refusal('not-found', t('erro.biblioteca.script_nao_encontrado', { id }))
  try {
    const file = await stat(path)
    if (!file.isFile()) throw new Refusal('not-found', t('erro.biblioteca.script_nao_e_arquivo', { id }))
    // Checked before reading, so an oversized file isn't loaded into memory.
    if (file.size > MAX_SCRIPT_BYTES) {
      throw new Refusal('too-large', t('erro.biblioteca.arquivo_grande', { id }))
    }
    const code = decode(await readFile(path))
    // A card can be readable yet unlisted, for instance a built-in one while the packaged
    // catalogue is unusable; its record is then built from the code alone.
    const meta = findMeta(id) ?? buildMetaFromCode(id, path, !ownFile, code)
    const faults: HeaderFault[] = []
    // Parses the full code, whereas a listing sees just the head, so late directives far down are
    // found as well.
    parseScriptHeader(code, faults)
    return { meta, code, ...(faults.length > 0 && { faults }) }
  } catch (error) {
    // The refusals thrown in the try block must keep their own codes; without this they would all
    // turn into read-error.
    if (error instanceof Refusal) throw error
    const detalhe = messageOf(error)
    log.error(`[scripts] Falha ao ler "${path}": ${detalhe}`)
    throw new Refusal('read-error', t('erro.biblioteca.leitura_falhou', { detalhe }))
  }
}

export function requireId(value: unknown): string {
  const id = normalizeId(value)
  if (!id) throw new Refusal('invalid-id', t('erro.biblioteca.id_invalido'))
  return id
}

/**
 * A failure is logged and not thrown, so a return doesn't prove that the folder exists. An
 * existing folder is fine.
 */
export function ensureUserScriptsDir(): void {
  const folder = paths.scriptsUserDir()
  try {
    mkdirSync(folder, { recursive: true })
  } catch (error) {
    log.error(`[scripts] Falha ao criar a pasta de scripts "${folder}": ${messageOf(error)}`)
  }
}
