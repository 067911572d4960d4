import { dirname, join, relative, resolve, sep } from 'node:path'
import { messageOf } from '../../shared/result'
import { isRecord, lista } from '../../shared/values'
import {
  createStore,
  createTurns,
  discardPart,
  log,
  perHost,
  Refusal,
  t,
  writeFileAtomic,
  writeLargeFileAtomic,
} from '../app'
import type { PinnedSnapshot } from './versions'

/** A folder on this machine that holds one version of a dataset. */
export interface SnapshotRegisterEntry {
  datasetId: string
  tag: string
  destDir: string
  snapshot: PinnedSnapshot
  arquivos: RegisteredFile[]
  /** The version has more files than these. */
  truncado?: true
  atualizadoEm?: string
}

export interface RegisteredFile {
  /** Below the folder, with "/" between its parts. */
  caminho: string
  /** As the listing said; null when it said nothing. */
  bytesDeclarados: number | null
  /** Of the file as it arrived and was accepted: what every later download of it has to bring. */
  bytes: number | null
  sha256: string | null
  baixadoEm: string | null
}

/** The folder's own copy of its entry, which says for years where the files came from. */
export const ARQUIVO_MANIFESTO = 'lumacrest-acervo.json'
const WRITE_EVERY_MS = 400

const file = createStore<{ registros: unknown }>(
  'acervo-snapshots.json',
  { registros: [] },
  {
    writeEveryMs: WRITE_EVERY_MS,
    encode: async ({ registros }) => {
      const list = (registros as SnapshotRegisterEntry[]).flatMap((entry) => [COMMA, jsonOf(entry)])
      return [Buffer.from('{ "registros": [\n'), ...list.slice(1), Buffer.from('] }\n')]
    },
  },
)

/** By folder, the one written last at the end. Entries are never changed in place. */
const entries = perHost(() => {
  const { registros } = file.get()
  const valid = lista(registros).filter(isEntry)
  return new Map(
    valid.map((entry) => [resolve(entry.destDir), { ...entry, destDir: resolve(entry.destDir) }]),
  )
})

function isEntry(value: unknown): value is SnapshotRegisterEntry {
  if (!isRecord(value) || !Array.isArray(value.arquivos)) return false
  return [value.datasetId, value.tag, value.destDir].every((text) => typeof text === 'string')
}

export function entryOf(folder: string): SnapshotRegisterEntry | undefined {
  return entries().get(folder)
}

/** Keeps an entry in place of the folder's older one; resolves when the folder has its copy. */
export function gravarRegistro(entry: SnapshotRegisterEntry): Promise<void> {
  keep(entry)
  return espelharManifesto(entry.destDir)
}

function keep(entry: SnapshotRegisterEntry): void {
  entries().delete(entry.destDir)
  entries().set(entry.destDir, { ...entry, atualizadoEm: new Date().toISOString() })
  file.set({ registros: [...entries().values()] })
}

/** What a file of a registered folder held when it came. */
export function registeredDigest(path: string): string | null {
  return registered(path).record?.sha256 ?? null
}

/** Refuses a file that isn't the registered one, and deletes what has arrived. */
export async function conferirIntegridade(
  path: string,
  part: string,
  bytes: number,
  sha256: string,
): Promise<void> {
  const { entry, record } = registered(path)
  if (!entry || !record) return
  const { caminho: arquivo, bytesDeclarados, sha256: known } = record
  if (bytesDeclarados && bytesDeclarados !== bytes) {
    await discardPart(part)
    const sizes = { arquivo, esperado: bytesDeclarados, obtido: bytes }
    throw new Refusal('SIZE', t('erro.download.tamanho_divergente', sizes))
  }
  if (known && known !== sha256) {
    await discardPart(part)
    const { datasetId: dataset, tag: versao } = entry
    const digests = { arquivo, dataset, versao, esperado: known, obtido: sha256 }
    throw new Refusal('DIGEST', t('erro.download.resumo_divergente', digests))
  }
}

/** Notes what an accepted file holds. Answers whether it belongs to a registered folder. */
export function registrarNoManifesto(path: string, bytes: number, sha256: string): boolean {
  const { entry, record } = registered(path)
  if (!entry || !record) return false
  if (record.sha256 === sha256 && record.bytes === bytes) return true
  const noted = { ...record, bytes, sha256, baixadoEm: new Date().toISOString() }
  keep({ ...entry, arquivos: entry.arquivos.with(entry.arquivos.indexOf(record), noted) })
  mirrorSoon(entry.destDir)
  return true
}

function registered(path: string): { entry?: SnapshotRegisterEntry; record?: RegisteredFile } {
  const entry = registroDe(path)
  if (!entry) return {}
  const place = relative(entry.destDir, path).replaceAll(sep, '/')
  return { entry, record: entry.arquivos.find(({ caminho }) => caminho === place) }
}

/** The entry of the innermost registered folder around a file. */
export function registroDe(path: string): SnapshotRegisterEntry | null {
  for (let place = path; dirname(place) !== place; ) {
    place = dirname(place)
    const entry = entryOf(place)
    if (entry) return entry
  }
  return null
}

/** Folders whose copy is older than their entry. */
const late = new Set<string>()
/** Each folder's own, because one on a server may be slow. */
const turns = new Map<string, ReturnType<typeof createTurns>>()

/** A version of thousands of small files would otherwise be written after each of them. */
function mirrorSoon(folder: string): void {
  if (late.has(folder)) return
  late.add(folder)
  setTimeout(() => void espelharManifesto(folder), WRITE_EVERY_MS).unref()
}

function espelharManifesto(folder: string): Promise<void> {
  late.add(folder)
  const inTurn = turns.get(folder) ?? createTurns()
  turns.set(folder, inTurn)
  return inTurn(async () => {
    const entry = entryOf(folder)
    try {
      if (entry) await writeLargeFileAtomic(join(folder, ARQUIVO_MANIFESTO), [jsonOf(entry)])
    } catch (error) {
      log.warn('[downloads] não foi possível gravar o manifesto do acervo:', messageOf(error))
    }
    late.delete(folder)
    if (entryOf(folder) !== entry) mirrorSoon(folder)
  })
}

process.on('exit', () => {
  for (const folder of late) {
    try {
      const entry = entryOf(folder)
      if (entry) writeFileAtomic(join(folder, ARQUIVO_MANIFESTO), jsonOf(entry))
    } catch {
      // The register itself has it.
    }
  }
})

const COMMA = Buffer.from(',')
const encoded = new WeakMap<SnapshotRegisterEntry, Uint8Array>()

/** Made once, for the register and the folder: a version can have thousands of files. */
function jsonOf(entry: SnapshotRegisterEntry): Uint8Array {
  const bytes = encoded.get(entry) ?? Buffer.from(`${JSON.stringify(entry, null, 2)}\n`)
  encoded.set(entry, bytes)
  return bytes
}
