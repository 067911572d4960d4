import { stat } from 'node:fs/promises'
import { join, sep } from 'node:path'
import type {
  DownloadDatasetRequest,
  DownloadTask,
  SnapshotFile,
  WholeVersionId,
} from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { dataOf, digestOf, envelope, log, pause, perHost, Refusal, requireAnswers, t, tn } from '../app'
import { isDatasetId, isVersionTag } from './accepted'
import { cancelDownloads, createTask } from './download-queue'
import { destinationFolder, safeRelativePath } from './file-place'
import { versionFolder } from './local-copies'
import { ARQUIVO_MANIFESTO, entryOf, gravarRegistro, type RegisteredFile } from './register'
import { coletarArquivos } from './version-files'
import { fixarSnapshot } from './versions'

/**
 * Brings a version of a dataset into a folder, which from then on belongs to that version. Answers the transfers that
 * this takes: none for files that are there already and hold what they held when they came.
 */
export async function downloadDataset(request: DownloadDatasetRequest): Promise<IpcResult<DownloadTask[]>> {
  const begun = { datasetId: request.datasetId.trim(), tag: request.tag.trim() }
  beginnings().add(begun)
  const notes: string[] = []
  try {
    const answer = await envelope(() => begin(begun, request, notes))
    return answer.ok && notes.length ? { ...answer, note: notes.join(' ') } : answer
  } finally {
    beginnings().delete(begun)
  }
}

async function begin(
  begun: WholeVersionId,
  request: DownloadDatasetRequest,
  notes: string[],
): Promise<DownloadTask[]> {
  /** A press on "stop" holds for all that was asked for before it. */
  const goOn = () => {
    if (!beginnings().has(begun)) throw new Refusal('CANCELED', t('erro.download.cancelado'))
  }
  const dataset = begun.datasetId
  if (!isDatasetId(dataset)) throw new Refusal('INVALID_ID', t('erro.download.dataset_invalido'))
  if (!isVersionTag(begun.tag)) throw new Refusal('INVALID_TAG', t('erro.download.versao_invalida'))
  const snapshot = dataOf(await fixarSnapshot(dataset, begun.tag))
  const versao = snapshot.tag
  const folder = destinationFolder(request.destDir, versionFolder(dataset, versao))
  await requireAnswers(folder)
  refuseOtherVersion(folder, dataset, versao)
  const walk = await coletarArquivos(dataset, versao, request.maxFiles, goOn)
  goOn()
  const { files: listed, truncado } = dataOf(walk)
  const { files, leftOut } = placeable(listed)
  if (leftOut.length) notes.push(tn('erro.download.sem_lugar', leftOut.length, { exemplo: leftOut[0]! }))
  if (files.size === 0) {
    throw new Refusal('EMPTY', [t('erro.download.dataset_vazio', { dataset, versao }), ...notes].join(' '))
  }

  // Not asked before the walk: files may have arrived meanwhile, or another version taken the folder.
  refuseOtherVersion(folder, dataset, versao)
  const known = new Map(entryOf(folder)?.arquivos.map((record) => [record.caminho, record]))
  const records = [...files].map(([caminho, { size }]) => ({
    ...(known.get(caminho) ?? { caminho, bytes: null, sha256: null, baixadoEm: null }),
    bytesDeclarados: size && size > 0 ? size : null,
  }))
  // A walk that didn't see everything says nothing of the others.
  const unseen = truncado ? [...known.values()].filter(({ caminho }) => !files.has(caminho)) : []
  await gravarRegistro({
    datasetId: dataset,
    tag: versao,
    destDir: folder,
    snapshot,
    ...((truncado || leftOut.length > 0) && { truncado: true }),
    arquivos: [...records, ...unseen],
  })

  const tasks: DownloadTask[] = []
  const refusals: string[] = []
  let proven = 0
  for (const record of records) {
    await pause.ifDue()
    const isThere = await isProven(folder, record)
    goOn()
    if (isThere) {
      proven++
      continue
    }
    const file = { ...files.get(record.caminho)!, filename: record.caminho }
    const datasetName = snapshot.nome ?? undefined
    const answer = await createTask({ datasetId: dataset, datasetName, file, destDir: folder }, versao)
    if (answer.ok) {
      tasks.push(answer.data)
    } else {
      log.warn(`[downloads] ${dataset}: ${record.caminho}: ${answer.error}`)
      refusals.push(answer.error)
    }
  }
  const detalhe = refusals.at(-1) ?? t('erro.download.nada_enfileirado', { dataset })
  if (tasks.length + proven === 0) throw new Refusal('NOTHING_QUEUED', detalhe)
  if (refusals.length) notes.push(tn('erro.download.recusados', refusals.length, { detalhe }))
  log.info(`[downloads] ${dataset} ${versao}: ${tasks.length} na fila, ${proven} já conferidos, em ${folder}`)
  return tasks
}

/** Whole versions whose files are still being listed or queued; taken out, no more of them are. */
const beginnings = perHost(() => new Set<WholeVersionId>())

/** Stops all that waits or runs, or one whole version; answers how many files that were. */
export function stopDownloads(only?: WholeVersionId | null): Promise<number> {
  for (const begun of beginnings())
    if (!only || (begun.datasetId === only.datasetId && begun.tag === only.tag)) beginnings().delete(begun)
  return cancelDownloads(
    ({ datasetId, wholeVersion }) => !only || (datasetId === only.datasetId && wholeVersion === only.tag),
  )
}

function refuseOtherVersion(pasta: string, datasetId: string, pedida: string): void {
  const entry = entryOf(pasta)
  if (!entry || (entry.datasetId === datasetId && entry.tag === pedida)) return
  const { datasetId: dataset, tag: versao } = entry
  const values = { pasta, dataset, versao, pedida }
  throw new Refusal('SNAPSHOT_FIXADO', t('erro.download.snapshot_ja_fixado', values))
}

/** The files by their place below the folder, and the names of those that can have none. */
function placeable(listed: SnapshotFile[]): { files: Map<string, SnapshotFile>; leftOut: string[] } {
  const files = new Map<string, SnapshotFile>()
  const leftOut: string[] = []
  for (const file of listed) {
    const place = safeRelativePath(file.filename)?.replaceAll(sep, '/')
    // Somebody may have published a folder that came from here, our own record included.
    if (place === ARQUIVO_MANIFESTO) continue
    if (place && !files.has(place)) files.set(place, file)
    else leftOut.push(file.filename)
  }
  if (leftOut.length) log.warn('[downloads] arquivos sem lugar na pasta, deixados de fora:', ...leftOut)
  return { files, leftOut }
}

/** Whether the file is there and holds what it held when it came. */
async function isProven(folder: string, { caminho, bytes, sha256 }: RegisteredFile): Promise<boolean> {
  if (sha256 === null || bytes === null) return false
  const path = join(folder, caminho)
  const found = await stat(path).catch(() => null)
  if (!found?.isFile() || found.size !== bytes) return false
  const now = await digestOf(path).catch(() => null)
  if (now?.sha256 === sha256) return true
  const digests = `${now?.sha256.slice(0, 12)}… em vez de ${sha256.slice(0, 12)}…`
  log.warn(`[downloads] ${path} não é o arquivo registrado (${digests}) e será baixado de novo.`)
  return false
}
