import { CHANNELS } from '../../bridge/channels'
import type {
  DownloadDatasetRequest,
  DownloadedFileRequest,
  DownloadFileRequest,
  SnapshotFile,
  WholeVersionId,
} from '../../shared/openneuro'
import { success } from '../../shared/result'
import { lista, numeroOuNulo } from '../../shared/values'
import {
  exigirId,
  exigirObjeto,
  exigirTexto,
  optionalWholeNumber,
  registrarResult,
  registrarValor,
  requireTextWithBlanks,
  textoOpcional,
  withoutUndefined,
} from '../app'
import {
  cancelDownload,
  clearDownloads,
  downloadDataset,
  downloadFile,
  findDownloaded,
  listDownloads,
  stopDownloads,
} from '.'

const MAX_URL = 2048
const MAX_URLS = 10

export function registrarDownloads(): void {
  registrarResult(CHANNELS.downloadFile, ([pedido]) => downloadFile(parseFileDownload(pedido)))
  registrarResult(CHANNELS.downloadDataset, ([pedido]) => downloadDataset(parseDatasetDownload(pedido)))
  registrarValor(CHANNELS.downloadList, listDownloads, () => [])
  registrarResult(CHANNELS.downloadFind, ([pedido]) => findDownloaded(parseDownloadedFile(pedido)))
  registrarResult(CHANNELS.downloadCancel, async ([id]) =>
    success(await cancelDownload(exigirTexto(id, 'campo.download', 128))),
  )
  registrarResult(CHANNELS.downloadStop, async ([versao]) =>
    success(await stopDownloads(versao == null ? null : parseVersion(versao))),
  )
  registrarResult(CHANNELS.downloadClear, () => {
    clearDownloads()
    return success(null)
  })
}

function parseFileDownload(valor: unknown): DownloadFileRequest {
  const { datasetId, datasetName, destDir, file, tag } = exigirObjeto(valor, 'campo.download')
  return withoutUndefined({
    datasetId: exigirId(datasetId, 'campo.dataset'),
    datasetName: textoOpcional(datasetName, 'campo.nome_dataset', 400),
    destDir: optionalFolder(destDir),
    file: validarArquivoRemoto(file),
    tag: textoOpcional(tag, 'campo.versao', 128),
  })
}

function parseVersion(valor: unknown): WholeVersionId {
  const { datasetId, tag } = exigirObjeto(valor, 'campo.download')
  return { datasetId: exigirId(datasetId, 'campo.dataset'), tag: exigirTexto(tag, 'campo.versao', 128) }
}

function parseDownloadedFile(valor: unknown): DownloadedFileRequest {
  const { filename, urls } = exigirObjeto(valor, 'campo.download')
  return {
    ...parseVersion(valor),
    filename: exigirTexto(filename, 'campo.nome_arquivo', 1024),
    urls: addressesIn(urls),
  }
}

function parseDatasetDownload(valor: unknown): DownloadDatasetRequest {
  const { datasetId, tag, destDir, maxFiles } = exigirObjeto(valor, 'campo.download')
  return withoutUndefined({
    datasetId: exigirId(datasetId, 'campo.dataset'),
    tag: exigirTexto(tag, 'campo.versao', 128),
    destDir: optionalFolder(destDir),
    maxFiles: optionalWholeNumber(maxFiles, 'campo.limite_arquivos', 1, 100_000),
  })
}

/** Absent, the files come into the usual one. */
function optionalFolder(valor: unknown): string | undefined {
  return valor == null ? undefined : requireTextWithBlanks(valor, 'campo.pasta_destino')
}

function validarArquivoRemoto(valor: unknown): SnapshotFile {
  const { id, filename, size, urls, directory } = exigirObjeto(valor, 'campo.arquivo')
  return {
    filename: exigirTexto(filename, 'campo.nome_arquivo', 1024),
    id: typeof id === 'string' ? id.slice(0, 256) : '',
    size: numeroOuNulo(size),
    urls: addressesIn(urls),
    directory: directory === true,
  }
}

function addressesIn(urls: unknown): string[] {
  return lista(urls)
    .filter((url): url is string => typeof url === 'string' && url.length >= 1 && url.length <= MAX_URL)
    .slice(0, MAX_URLS)
}
