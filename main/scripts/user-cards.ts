import { readdir, rm, stat, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { type IpcResult, messageOf } from '../../shared/result'
import { type RScriptMeta, secretParameter } from '../../shared/scripts'
import {
  createStore,
  createTurns,
  diskReason,
  envelope,
  isPathInside,
  log,
  paths,
  perHost,
  Refusal,
  t,
  writeFileAtomic,
} from '../app'
import { readCatalogFile, type ScriptCatalogEntry, toCatalogEntry } from './catalog'
import { type HeaderKey, parseScriptHeader } from './header'
import {
  buildMetaFromCode,
  builtinScriptsDir,
  ensureUserScriptsDir,
  findMeta,
  invalidateCache,
  listScriptFiles,
  listScripts,
  loadScript,
  MAX_SCRIPT_BYTES,
  readScript,
  requireId,
  resolveScriptFile,
  userCatalogPath,
} from './library'
import { applyHeaderFields, sanitizeHeaderValue } from './rewrite'
import { ID_RE, MAX_ID_LENGTH, plain } from './values'

const EDIT_SUFFIX = '-editado'
/** A card has these whatever its header says; by what it is derived from, its secret is known. */
const IDENTITY = ['id', 'title', 'derivedFrom']
const byId = new Intl.Collator('pt-BR')

const inTurn = createTurns()

/** The answer of one writer at a time, so that each chooses its id after the previous one has its file. */
function serially<T>(work: () => Promise<T>): Promise<IpcResult<T>> {
  return envelope(() => inTurn(work))
}

interface NewCard {
  id: string
  code: string
  updates: Partial<Record<HeaderKey, string>>
  /** What the card inherits where its own header is silent. */
  seed?: ScriptCatalogEntry
}

/** Saves edited code: over a user's card, or as a new card when the id is a built-in one. */
export function saveUserCopy(request: { id: string; code: string }): Promise<IpcResult<RScriptMeta>> {
  return serially(async () => {
    const id = requireId(request.id)
    checkCode(request.code)
    ensureUserScriptsDir()

    const existing = findMeta(id)
    const seed = existing && (await inherited(existing, request.code))
    if (!existing?.builtin) {
      const saved = await storeCard({
        id,
        code: request.code,
        updates: { id },
        seed,
      })
      log.info(`[scripts] Script do pesquisador salvo: "${id}".`)
      return saved
    }

    const copyId = uniqueUserId(id + EDIT_SUFFIX)
    if (!copyId) throw withoutId('erro.biblioteca.copia_sem_identificador')
    const identity = {
      id: copyId,
      title: t('biblioteca.copia.sufixo', { titulo: existing.title }),
      derivedFrom: id,
    }
    const saved = await storeCard({
      id: copyId,
      code: request.code,
      updates: identity,
      seed: { ...seed!, ...identity },
    })
    log.info(`[scripts] Cópia editável criada: "${copyId}" (a partir de "${id}").`)
    return saved
  })
}

/** What a card keeps where its header is silent; what its author has just deleted there isn't among it. */
async function inherited(card: RScriptMeta, code: string): Promise<ScriptCatalogEntry> {
  const entry = toCatalogEntry(card)
  const stored = await readScript(card.id)
  const before = stored.ok ? parseScriptHeader(stored.data.code) : {}
  const now = parseScriptHeader(code)
  const deleted = Object.keys(before).filter((key) => !(key in now) && !IDENTITY.includes(key))
  for (const key of deleted) delete entry[key as keyof ScriptCatalogEntry]
  return entry
}

/** Makes a new card of complete code; never overwrites one. */
export function createScript(request: { code: string }): Promise<IpcResult<RScriptMeta>> {
  return serially(async () => {
    checkCode(request.code)
    const header = parseScriptHeader(request.code)
    if (!header.title) throw new Refusal('invalid-header', t('erro.biblioteca.cabecalho_sem_titulo'))
    ensureUserScriptsDir()

    const base = header.id ?? slugifyId(header.title)
    const id = base && uniqueUserId(base)
    if (!id) throw withoutId('erro.biblioteca.cabecalho_sem_identificador')
    const updates = { id, title: header.title, ...(header.derivedFrom ? { derivedFrom: '' } : {}) }
    const saved = await storeCard({ id, code: request.code, updates })
    log.info(`[scripts] Card criado a partir de código completo: "${id}".`)
    return saved
  })
}

export function duplicateScript(request: { id: string; title: string }): Promise<IpcResult<RScriptMeta>> {
  return serially(async () => {
    const sourceId = requireId(request.id)
    const title = typeof request.title === 'string' ? sanitizeHeaderValue(request.title).slice(0, 200) : ''
    if (!title) throw new Refusal('invalid-title', t('erro.biblioteca.titulo_obrigatorio'))
    const source = await loadScript(sourceId)
    ensureUserScriptsDir()

    const id = uniqueUserId(slugifyId(title) ?? `${sourceId}-copia`)
    if (!id) throw withoutId('erro.biblioteca.titulo_sem_identificador')
    // A copy's copy keeps the secret of the card that both come from.
    const origin = secretParameter(source.meta) && source.meta.derivedFrom
    const identity = { id, title, derivedFrom: origin || sourceId }
    const seed = { ...toCatalogEntry(source.meta), ...identity }
    const saved = await storeCard({ id, code: source.code, updates: identity, seed })
    log.info(`[scripts] Script duplicado: "${sourceId}" → "${id}".`)
    return saved
  })
}

export function removeScript(rawId: string): Promise<IpcResult> {
  return serially(async () => {
    const id = requireId(rawId)
    const listed = findMeta(id)
    if (listed?.builtin) {
      throw new Refusal('builtin-readonly', t('erro.biblioteca.script_do_catalogo', { titulo: listed.title }))
    }
    const path = resolveScriptFile(paths.scriptsUserDir(), id)
    if (!path) throw new Refusal('not-found', t('erro.biblioteca.copia_nao_encontrada', { id }))
    try {
      await unlink(path)
    } catch (error) {
      const detalhe = messageOf(error)
      log.error(`[scripts] Falha ao excluir "${path}": ${detalhe}`)
      throw new Refusal('delete-error', t('erro.biblioteca.exclusao_falhou', { detalhe }))
    }
    updateUserCatalog((entries) => entries.filter((entry) => entry.id !== id))
    invalidateCache()
    log.info(`[scripts] Script do pesquisador removido: "${id}".`)
    return null
  })
}

function checkCode(code: unknown): void {
  if (typeof code !== 'string' || !code.trim()) {
    throw new Refusal('empty-code', t('erro.biblioteca.script_vazio'))
  }
  if (Buffer.byteLength(code) > MAX_SCRIPT_BYTES) {
    throw new Refusal('too-large', t('erro.biblioteca.script_grande'))
  }
}

/** No free id can be made of what was given. */
function withoutId(key: Parameters<typeof t>[0]): Refusal {
  return new Refusal('invalid-id', t(key))
}

async function storeCard({ id, code, updates, seed }: NewCard): Promise<RScriptMeta> {
  const content = applyHeaderFields(code, updates)
  // The new identity can push code over the limit, and a card that can't be read back is lost.
  checkCode(content)
  const { filePath, updatedAt } = await writeUserScript(id, content)
  const meta = buildMetaFromCode(id, filePath, false, content, seed, updatedAt)
  updateUserCatalog((entries) => [...entries.filter((entry) => entry.id !== id), toCatalogEntry(meta)])
  invalidateCache()
  return meta
}

async function writeUserScript(id: string, code: string): Promise<{ filePath: string; updatedAt: string }> {
  const folder = paths.scriptsUserDir()
  const filePath = join(folder, `${id}.R`)
  if (!isPathInside(filePath, folder)) {
    log.error(`[scripts] Escrita recusada fora da pasta do usuário: "${filePath}"`)
    throw new Refusal('forbidden', t('erro.biblioteca.caminho_proibido'))
  }
  try {
    writeFileAtomic(filePath, code.endsWith('\n') ? code : `${code}\n`)
  } catch (error) {
    const detalhe = diskReason(error)
    log.error(`[scripts] Falha ao gravar "${filePath}": ${detalhe}`)
    throw new Refusal('write-error', t('erro.biblioteca.gravacao_falhou', { detalhe }))
  }
  const modified = await stat(filePath).then(
    (file) => file.mtime,
    () => new Date(),
  )
  return { filePath, updatedAt: modified.toISOString() }
}

/** Clears what writing left when the application was killed. */
export async function removeUnfinishedCards(): Promise<void> {
  const folder = paths.scriptsUserDir()
  const names = await readdir(folder).catch(() => [])
  for (const name of names) if (/\.R\.tmp(-|$)/.test(name)) await rm(join(folder, name), { force: true })
}

/** A free id made of a base, with a counter when the base is taken. */
function uniqueUserId(base: string): string | undefined {
  const taken = new Set([
    ...listScripts().map((meta) => meta.id),
    ...listScriptFiles(paths.scriptsUserDir()).keys(),
    ...listScriptFiles(builtinScriptsDir()).keys(),
  ])
  const first = clampId(base, '')
  if (!first || !taken.has(first)) return first
  for (let n = 2; n <= 999; n++) {
    const id = clampId(first, `-${n}`)
    if (id && !taken.has(id)) return id
  }
  return undefined
}

function clampId(base: string, suffix: string): string | undefined {
  const id = base.slice(0, MAX_ID_LENGTH - suffix.length).replace(/-+$/, '') + suffix
  return ID_RE.test(id) ? id : undefined
}

function slugifyId(title: string): string | undefined {
  const slug = plain(title).replace(/[^a-z0-9]+/g, '-')
  return clampId(slug.replace(/^-/, ''), '')
}

const catalogStore = perHost(() => {
  const store = createStore<ScriptCatalogEntry[]>('scripts/catalog.json', [])
  // The catalogue may be in another accepted form, which the store alone would take for empty.
  const catalog = readCatalogFile(userCatalogPath())
  if (catalog.state === 'read') store.set(catalog.entries)
  return store
})

function updateUserCatalog(change: (entries: ScriptCatalogEntry[]) => ScriptCatalogEntry[]): void {
  const failed = catalogStore().trySet(change(catalogStore().get()).sort((a, b) => byId.compare(a.id, b.id)))
  if (failed) log.warn(`[scripts] Não foi possível atualizar o catálogo do pesquisador: ${failed.message}`)
}
