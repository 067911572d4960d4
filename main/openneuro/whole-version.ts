import { stat } from 'node:fs/promises'
import { join, sep } from 'node:path'
import type {
  DownloadDatasetRequest,
  DownloadTask,
  SnapshotFile,
  WholeVersionId,
} from '../../shared/openneuro'
import type { IpcResult } from '../../shared/result'
import { dataOf, digestOf, envelope, log, pause, perHost, Refusal, requireAnswers, t } from '../app'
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
export function downloadDataset(request: DownloadDatasetRequest): Promise<IpcResult<DownloadTask[]>> {
  return envelope(async () => {
    const dataset = request.datasetId.trim()
    if (!isDatasetId(dataset)) throw new Refusal('INVALID_ID', t('erro.download.dataset_invalido'))
    if (!isVersionTag(request.tag.trim())) {
      throw new Refusal('INVALID_TAG', t('erro.download.versao_invalida'))
    }
    const snapshot = dataOf(await fixarSnapshot(dataset, request.tag))
    const versao = snapshot.tag
    const folder = destinationFolder(request.destDir, versionFolder(dataset, versao))
    await requireAnswers(folder)
    refuseOtherVersion(folder, dataset, versao)
    const { files: listed, truncado } = dataOf(await coletarArquivos(dataset, versao, request.maxFiles))
    const files = placeable(listed)
    if (files.size === 0) throw new Refusal('EMPTY', t('erro.download.dataset_vazio', { dataset, versao }))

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
      ...(truncado && { truncado }),
      arquivos: [...records, ...unseen],
    })

    const begun = { datasetId: dataset, tag: versao }
    beginnings().add(begun)
    const tasks: DownloadTask[] = []
    let refusal = new Refusal('NOTHING_QUEUED', t('erro.download.nada_enfileirado', { dataset }))
    let proven = 0
    for (const record of records) {
      await pause.ifDue()
      const isThere = await isProven(folder, record)
      if (!beginnings().has(begun)) throw new Refusal('CANCELED', t('erro.download.cancelado'))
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
        refusal = new Refusal('NOTHING_QUEUED', answer.error)
      }
    }
    beginnings().delete(begun)
    if (tasks.length + proven === 0) throw refusal
    log.info(
      `[downloads] ${dataset} ${versao}: ${tasks.length} na fila, ${proven} já conferidos, em ${folder}`,
    )
    return tasks
  })
}

/** Whole versions whose files are still being queued; taken out, no more of them are. */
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

/** The files by their place below the folder, without those that can have none. */
function placeable(listed: SnapshotFile[]): Map<string, SnapshotFile> {
  const files = new Map<string, SnapshotFile>()
  for (const file of listed) {
    const place = safeRelativePath(file.filename)?.replaceAll(sep, '/')
    // Somebody may have published a folder that came from here, our own record included.
    if (place && place !== ARQUIVO_MANIFESTO && !files.has(place)) files.set(place, file)
    else log.warn(`[downloads] arquivo sem lugar na pasta, deixado de fora: ${file.filename}`)
  }
  return files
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
