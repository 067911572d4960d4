import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { extname, normalize } from 'node:path'
import type { Artifact } from '../../shared/jobs'
import { isRecord } from '../../shared/values'
import { createStore, currentDigest, encodeRecords } from '../app'
import { filesLeft, getJob, type VersionOf } from '../jobs'
import { inputMarks, wouldReadTheSame } from '../rigor'
import { haveFiles, resultsOf } from './output'

/** Results that can be used again when card, software, parameters and inputs are the same. */
export interface BatchCacheEntry {
  chave: string
  jobId: string
  criadoEm: string
  artefatos: Artifact[]
}

/** As many as a batch has items: with fewer, a large batch that runs again would push out what it is about to need. */
const MAX_ENTRADAS = 5000
const WRITE_EVERY_MS = 500
const MAX_READ_BYTES = 64 * 1024 * 1024

const store = createStore<{ entradas: BatchCacheEntry[] }>(
  'lote-cache.json',
  { entradas: [] },
  {
    encode: ({ entradas }) => encodeRecords(entradas, { before: '{ "entradas": ', after: ' }' }),
    writeEveryMs: WRITE_EVERY_MS,
  },
)

export function buscarNoCache(chave: string): BatchCacheEntry | null {
  return store.get().entradas.find((entry) => entry.chave === chave) ?? null
}

/** A result under this key that a run on the same inputs would give again. */
export async function validResult(
  chave: string | null,
  { entradas }: Pick<CacheMaterial, 'entradas'>,
  versionOf: VersionOf,
): Promise<BatchCacheEntry | null> {
  const stored = chave ? buscarNoCache(chave) : null
  const known = stored && { ...stored, artefatos: resultsOf(stored) }
  if (!known || !(await haveFiles(known.artefatos)) || (await isChanged(known))) return null
  const inputFiles = entradas.map(([, path]) => path)
  return (await wouldReadTheSame(known.jobId, inputFiles, versionOf)) ? known : null
}

/** What somebody has corrected since is no result of the card. */
async function isChanged({ jobId, artefatos }: BatchCacheEntry): Promise<boolean> {
  const job = getJob(jobId)
  const results = new Set(artefatos.map(({ path }) => path && normalize(path)))
  const left = job ? await filesLeft(job) : []
  return left.some(({ caminho, state }) => state === 'changed' && results.has(caminho))
}

export function guardarNoCache(entry: BatchCacheEntry): void {
  const others = store.get().entradas.filter(({ chave }) => chave !== entry.chave)
  store.set({ entradas: [entry, ...others].slice(0, MAX_ENTRADAS) })
}

export interface CacheMaterial {
  cartao: string
  codigo: string
  ambiente: string
  params: Record<string, unknown>
  /** The role and the path of each input, as the card gets them. */
  entradas: [papel: string, path: string][]
}

/** Null when an input can't be read: such a result belongs to nothing. */
export async function chaveDeCache({ entradas, ...material }: CacheMaterial): Promise<string | null> {
  const own = entradas.map(([, path]) => path)
  const read = await inputMarks({ inputFiles: own, params: material.params })
  const others = Array.from(read.keys()).filter((path) => !own.includes(path))
  const inputs: [string, string][] = []
  for (const [papel, path] of [...entradas, ...others.map((path) => [extname(path), path] as const)]) {
    const identity = await identidadeDeArquivo(path)
    if (!identity) return null
    inputs.push([papel, identity])
  }
  const sorted = inputs.toSorted(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0))
  const isSorted = inputs.every((input, i) => input === sorted[i])
  const text = JSON.stringify({
    cartao: material.cartao,
    codigo: sha256(material.codigo),
    ambiente: material.ambiente,
    params: ordenarProfundo(material.params),
    entradas: sorted,
    // The card gets its files in the order of the roles.
    ...(!isSorted && { ordem: inputs.map(([papel]) => papel) }),
  })
  return sha256(text)
}

/**
 * What a file holds. Large ones are known by size and time, which scans of one protocol and unpacked archives share:
 * so by their place too.
 */
async function identidadeDeArquivo(path: string): Promise<string | null> {
  const file = await stat(path).catch(() => null)
  if (!file?.isFile()) return null
  if (file.size > MAX_READ_BYTES) return `carimbo:${file.size}:${Math.round(file.mtimeMs)}:${path}`
  const digest = await currentDigest(path, 'conteudo').catch(() => null)
  return digest && `conteudo:${digest.sha256}`
}

function ordenarProfundo(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(ordenarProfundo)
  if (!isRecord(value)) return value
  const members = Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1))
  return Object.fromEntries(members.map(([key, member]) => [key, ordenarProfundo(member)]))
}

function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}
