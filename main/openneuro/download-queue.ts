import { randomUUID } from 'node:crypto'
import { sep } from 'node:path'
import type { DownloadFileRequest, DownloadTask } from '../../shared/openneuro'
import { type IpcResult, messageOf } from '../../shared/result'
import {
  discardPart,
  diskReason,
  envelope,
  log,
  perHost,
  Refusal,
  reasonOfNetwork,
  requireAnswers,
  TransferFailure,
  t,
  transfer,
} from '../app'
import { logDownload } from '../portal'
import { isDatasetId } from './accepted'
import { USER_AGENT } from './client'
import { findTask, isFinal, keepTask, listDownloads, unfinishedTaskAt } from './download-list'
import { isFileAddress, pickSafeUrl } from './file-address'
import { destinationFolder, resolveInside, safeRelativePath } from './file-place'
import { usualFolder } from './local-copies'
import { conferirIntegridade, registrarNoManifesto } from './register'
import { digestLeft, rememberLeft, takePlace } from './take-place'

const MAX_CONCURRENT = 3
/** A server that has fallen silent would keep one of the few places for ever. */
const IDLE_TIMEOUT_MS = 120_000

const queue = perHost(() => ({
  /** Ids in the order of the requests; those of cancelled tasks too. */
  waiting: [] as string[],
  /** What stops each transfer that runs, and its end. */
  running: new Map<string, { stop: AbortController; end: Promise<void> }>(),
}))

/**
 * Queues a file of a dataset's version; answers the task that is already bringing it, if there is one.
 * @param wholeVersion The version whose files are all on their way.
 */
export function createTask(
  request: DownloadFileRequest,
  wholeVersion?: string,
): Promise<IpcResult<DownloadTask>> {
  return envelope(() => {
    const task = { ...taskFor(request), ...(wholeVersion && { wholeVersion }) }
    const same = unfinishedTaskAt(task.destPath)
    if (same && areOfTwoVersions(same, task)) {
      throw new Refusal('BUSY', t('erro.download.outra_versao_a_caminho', { arquivo: task.filename }))
    }
    if (same) return same
    keepTask(task)
    queue().waiting.push(task.id)
    pump()
    return findTask(task.id)!
  })
}

function areOfTwoVersions(one: DownloadTask, other: DownloadTask): boolean {
  const [a, b] = [one, other].map(({ wholeVersion, tag }) => wholeVersion ?? tag)
  return a !== undefined && b !== undefined && a !== b
}

function taskFor({ datasetId, datasetName, file, tag, destDir }: DownloadFileRequest): DownloadTask {
  const dataset = datasetId.trim()
  if (!isDatasetId(dataset)) throw new Refusal('INVALID_ID', t('erro.download.dataset_invalido_formato'))
  if (file.directory) throw new Refusal('IS_DIRECTORY', t('erro.download.item_e_diretorio'))
  const path = safeRelativePath(file.filename)
  if (!path) {
    throw new Refusal('INVALID_PATH', t('erro.download.nome_nao_permitido', { arquivo: file.filename }))
  }
  const url = pickSafeUrl(file.urls)
  if (!url) throw new Refusal('INVALID_URL', t('erro.download.endereco_invalido'))
  const folder = destinationFolder(destDir, usualFolder(dataset, tag, path))
  const destPath = resolveInside(folder, path)
  if (!destPath) throw new Refusal('UNSAFE_DEST', t('erro.download.destino_fora_da_pasta'))
  const name = datasetName?.trim().slice(0, 400)
  return {
    id: randomUUID(),
    datasetId: dataset,
    ...(name && { datasetName: name }),
    ...(tag && { tag }),
    filename: path.replaceAll(sep, '/'),
    url,
    destPath,
    state: 'queued',
    receivedBytes: 0,
    totalBytes: file.size && file.size > 0 ? file.size : null,
    startedAt: new Date().toISOString(),
  }
}

/** Stops a task that waits or runs, and answers how many that were. A running one loses what has arrived. */
export function cancelDownload(id: string): Promise<number> {
  return cancelDownloads((task) => task.id === id)
}

export async function cancelDownloads(isMeant: (task: DownloadTask) => boolean): Promise<number> {
  const { running } = queue()
  const meant = listDownloads().filter((task) => !isFinal(task) && isMeant(task))
  const onTheWay = meant.flatMap(({ id }) => running.get(id) ?? [])
  // Those that wait come first: they would take the places of the others.
  for (const task of meant) if (!running.has(task.id)) finish(task, CANCELED())
  for (const { stop } of onTheWay) stop.abort()
  await Promise.all(onTheWay.map(({ end }) => end))
  // A file that had just arrived stays.
  return meant.filter(({ id }) => findTask(id)?.state !== 'done').length
}

const CANCELED = () => ({ state: 'canceled', error: t('erro.download.cancelado') }) as const

function pump(): void {
  const { waiting, running } = queue()
  while (running.size < MAX_CONCURRENT && waiting.length > 0) {
    const task = findTask(waiting.shift()!)
    if (task?.state !== 'queued') continue
    const stop = new AbortController()
    const end = runDownload(task, stop.signal)
      .catch((error) => log.error('[downloads] erro inesperado na transferência:', messageOf(error)))
      .finally(() => {
        running.delete(task.id)
        pump()
      })
    running.set(task.id, { stop, end })
  }
}

async function runDownload(queued: DownloadTask, signal: AbortSignal): Promise<void> {
  let task = queued
  const change = (changes: Partial<DownloadTask>) => {
    task = { ...task, ...changes }
    keepTask(task)
  }
  const { url, destPath } = task
  const part = `${destPath}.part`
  try {
    change({ state: 'downloading' })
    await requireAnswers(part)
    const { bytes, sha256 } = await transfer({
      address: url,
      part,
      expectedBytes: task.totalBytes,
      maxBytes: task.totalBytes ?? undefined,
      mayLeadTo: isFileAddress,
      idleTimeoutMs: IDLE_TIMEOUT_MS,
      headers: { 'User-Agent': USER_AGENT },
      signal,
      progress(receivedBytes, total) {
        const totalBytes = total ?? task.totalBytes
        if (receivedBytes !== task.receivedBytes || totalBytes !== task.totalBytes) {
          change({ receivedBytes, totalBytes })
        }
      },
    })
    await conferirIntegridade(destPath, part, bytes, sha256)
    const keptPath = await takePlace(part, destPath, sha256)
    const isAlone = !registrarNoManifesto(destPath, bytes, sha256)
    if (isAlone) {
      tellReplaced(task, sha256)
      rememberLeft(destPath, sha256, task)
    }
    const totalBytes = task.totalBytes ?? bytes
    finish(task, {
      state: 'done',
      receivedBytes: bytes,
      totalBytes,
      ...(isAlone && { sha256 }),
      ...(keptPath && { keptPath }),
    })
    log.info(`[downloads] concluído: ${destPath} (sha256 ${sha256.slice(0, 12)}…)`)
    if (keptPath) log.info(`[downloads] o que havia lá não era de um download e ficou em ${keptPath}`)
    logDownload({ ...task, kind: 'file' })
  } catch (error) {
    if (signal.aborted) {
      await discardPart(part).catch(() => {})
      finish(task, CANCELED())
    } else {
      const sentence = sentenceOf(error)
      finish(task, { state: 'error', error: sentence })
      log.error(`[downloads] ${task.filename}: ${sentence}`)
    }
  }
}

/** Earlier downloads to the same place may have brought something else, which is no longer there. */
function tellReplaced({ id, destPath, tag = '' }: DownloadTask, sha256: string): void {
  for (const earlier of listDownloads()) {
    if (earlier.id === id || earlier.destPath !== destPath || earlier.state !== 'done') continue
    const { replacedBy: before, ...task } = earlier
    const brought = earlier.sha256 ?? digestLeft(destPath)
    const replacedBy = brought === undefined || brought === sha256 ? undefined : tag
    if (replacedBy !== before) keepTask({ ...task, ...(replacedBy !== undefined && { replacedBy }) })
  }
}

function finish(task: DownloadTask, end: Partial<DownloadTask>): void {
  keepTask({ ...task, ...end, finishedAt: new Date().toISOString() })
}

function sentenceOf(error: unknown): string {
  if (error instanceof TransferFailure && error.reason === 'silent') return t('erro.download.tempo_esgotado')
  return t('erro.download.falhou', { detalhe: reasonOf(error) })
}

function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.message
  if (error instanceof TransferFailure) {
    if (error.reason === 'status') return t('erro.download.http', { status: error.detail })
    if (error.reason === 'no-body') return t('erro.download.sem_conteudo')
    if (error.reason === 'cut') return t('erro.download.cortado')
    if (error.reason === 'too-long') return t('erro.download.maior')
    if (error.reason === 'redirect-elsewhere') {
      return t('erro.download.desvio_desconhecido', { servidor: new URL(error.detail).host })
    }
    return t('erro.download.desvio')
  }
  // The platform's network errors keep their reason in the cause; those of the disk have none.
  if (error instanceof Error && error.cause) {
    return t('erro.download.sem_contato', { detalhe: reasonOfNetwork(error) })
  }
  return diskReason(error) || t('erro.download.motivo_desconhecido')
}
