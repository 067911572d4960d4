import { mkdir, rename, rm, stat, unlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { failure, type IpcFailure, type IpcResult, success } from '../../shared/result'
import type { RScriptMeta } from '../../shared/scripts'
import { createStore, isPathInside, log, paths, perHost, t } from '../app'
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
  MAX_SCRIPT_BYTES,
  readScript,
  resolveScriptFile,
  userCatalogPath,
} from './library'
import { applyHeaderFields, sanitizeHeaderValue } from './rewrite'
import { ID_RE, MAX_ID_LENGTH, normalizeId, plain } from './values'

const EDIT_SUFFIX = '-editado'
const byId = new Intl.Collator('pt-BR')

let lastWrite: Promise<unknown> = Promise.resolve()

/** One writer at a time, so that each chooses its id after the previous one has its file. */
function serially<T>(work: () => Promise<T>): Promise<T> {
  const result = lastWrite.then(work)
  lastWrite = result.catch(() => {})
  return result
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
    const id = normalizeId(request.id)
    if (!id) return invalidId('erro.biblioteca.id_invalido')
    const refused = refuseCode(request.code)
    if (refused) return refused
    ensureUserScriptsDir()

    const existing = findMeta(id)
    if (!existing?.builtin) {
      const saved = await storeCard({
        id,
        code: request.code,
        updates: { id },
        seed: existing && toCatalogEntry(existing),
      })
      if (saved.ok) log.info(`[scripts] Script do pesquisador salvo: "${id}".`)
      return saved
    }

    const copyId = uniqueUserId(id + EDIT_SUFFIX)
    if (!copyId) return invalidId('erro.biblioteca.copia_sem_identificador')
    const identity = {
      id: copyId,
      title: t('biblioteca.copia.sufixo', { titulo: existing.title }),
      derivedFrom: id,
    }
    const saved = await storeCard({
      id: copyId,
      code: request.code,
      updates: identity,
      seed: { ...toCatalogEntry(existing), ...identity },
    })
    if (saved.ok) log.info(`[scripts] Cópia editável criada: "${copyId}" (a partir de "${id}").`)
    return saved
  })
}

/** Makes a new card of complete code; never overwrites one. */
export function createScript(request: { code: string }): Promise<IpcResult<RScriptMeta>> {
  return serially(async () => {
    const refused = refuseCode(request.code)
    if (refused) return refused
    const header = parseScriptHeader(request.code)
    if (!header.title) return failure('invalid-header', t('erro.biblioteca.cabecalho_sem_titulo'))
    ensureUserScriptsDir()

    const base = header.id ?? slugifyId(header.title)
    const id = base && uniqueUserId(base)
    if (!id) return invalidId('erro.biblioteca.cabecalho_sem_identificador')
    const updates = { id, title: header.title, ...(header.derivedFrom ? { derivedFrom: '' } : {}) }
    const saved = await storeCard({ id, code: request.code, updates })
    if (saved.ok) log.info(`[scripts] Card criado a partir de código completo: "${id}".`)
    return saved
  })
}

export function duplicateScript(request: { id: string; title: string }): Promise<IpcResult<RScriptMeta>> {
  return serially(async () => {
    const sourceId = normalizeId(request.id)
    if (!sourceId) return invalidId('erro.biblioteca.id_invalido')
    const title = typeof request.title === 'string' ? sanitizeHeaderValue(request.title).slice(0, 200) : ''
    if (!title) return failure('invalid-title', t('erro.biblioteca.titulo_obrigatorio'))
    const source = await readScript(sourceId)
    if (!source.ok) return source
    ensureUserScriptsDir()

    const id = uniqueUserId(slugifyId(title) ?? `${sourceId}-copia`)
    if (!id) return invalidId('erro.biblioteca.titulo_sem_identificador')
    const identity = { id, title, derivedFrom: sourceId }
    const seed = { ...toCatalogEntry(source.data.meta), ...identity }
    const saved = await storeCard({ id, code: source.data.code, updates: identity, seed })
    if (saved.ok) log.info(`[scripts] Script duplicado: "${sourceId}" → "${id}".`)
    return saved
  })
}

export function removeScript(rawId: string): Promise<IpcResult> {
  return serially(async () => {
    const id = normalizeId(rawId)
    if (!id) return invalidId('erro.biblioteca.id_invalido')
    const listed = findMeta(id)
    if (listed?.builtin) {
      return failure('builtin-readonly', t('erro.biblioteca.script_do_catalogo', { titulo: listed.title }))
    }
    const path = resolveScriptFile(paths.scriptsUserDir(), id)
    if (!path) return failure('not-found', t('erro.biblioteca.copia_nao_encontrada', { id }))
    try {
      await unlink(path)
    } catch (error) {
      const detalhe = (error as Error).message
      log.error(`[scripts] Falha ao excluir "${path}": ${detalhe}`)
      return failure('delete-error', t('erro.biblioteca.exclusao_falhou', { detalhe }))
    }
    updateUserCatalog((entries) => entries.filter((entry) => entry.id !== id))
    invalidateCache()
    log.info(`[scripts] Script do pesquisador removido: "${id}".`)
    return success(null)
  })
}

function refuseCode(code: unknown): IpcFailure | null {
  if (typeof code !== 'string' || !code.trim()) {
    return failure('empty-code', t('erro.biblioteca.script_vazio'))
  }
  return Buffer.byteLength(code) > MAX_SCRIPT_BYTES
    ? failure('too-large', t('erro.biblioteca.script_grande'))
    : null
}

function invalidId(key: Parameters<typeof t>[0]): IpcFailure {
  return failure('invalid-id', t(key))
}

async function storeCard({ id, code, updates, seed }: NewCard): Promise<IpcResult<RScriptMeta>> {
  const content = applyHeaderFields(code, updates)
  // The new identity can push code over the limit, and a card that can't be read back is lost.
  const refused = refuseCode(content)
  if (refused) return refused
  const written = await writeUserScript(id, content)
  if (!written.ok) return written
  const { filePath, updatedAt } = written.data
  const meta = buildMetaFromCode(id, filePath, false, content, seed, updatedAt)
  updateUserCatalog((entries) => [...entries.filter((entry) => entry.id !== id), toCatalogEntry(meta)])
  invalidateCache()
  return success(meta)
}

async function writeUserScript(
  id: string,
  code: string,
): Promise<IpcResult<{ filePath: string; updatedAt: string }>> {
  const folder = paths.scriptsUserDir()
  const filePath = join(folder, `${id}.R`)
  if (!isPathInside(filePath, folder)) {
    log.error(`[scripts] Escrita recusada fora da pasta do usuário: "${filePath}"`)
    return failure('forbidden', t('erro.biblioteca.caminho_proibido'))
  }
  const temporary = `${filePath}.tmp-${process.pid}-${Date.now()}`
  try {
    await mkdir(folder, { recursive: true })
    await writeFile(temporary, code.endsWith('\n') ? code : `${code}\n`, { flush: true })
    await rename(temporary, filePath)
  } catch (error) {
    const detalhe = (error as Error).message
    log.error(`[scripts] Falha ao gravar "${filePath}": ${detalhe}`)
    await rm(temporary, { force: true }).catch(() => {})
    return failure('write-error', t('erro.biblioteca.gravacao_falhou', { detalhe }))
  }
  const modified = await stat(filePath).then(
    (file) => file.mtime,
    () => new Date(),
  )
  return success({ filePath, updatedAt: modified.toISOString() })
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
