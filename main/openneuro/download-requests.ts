import { CHANNELS } from '../../bridge/channels'
import type { DownloadDatasetRequest, DownloadFileRequest, SnapshotFile } from '../../shared/openneuro'
import { numeroOuNulo } from '../../shared/values'
import {
  exigirId,
  exigirObjeto,
  exigirTexto,
  inteiroOpcional,
  MAX_CAMINHO,
  presentes,
  registrarAcao,
  registrarResult,
  registrarValor,
  textoOpcional,
} from '../app'
import { cancelDownload, clearDownloads, downloadDataset, downloadFile, listDownloads } from '.'

const MAX_URL = 2048
const MAX_URLS = 10

export function registrarDownloads(): void {
  registrarResult(CHANNELS.downloadFile, ([pedido]) => downloadFile(validarDownloadDeArquivo(pedido)))
  registrarResult(CHANNELS.downloadDataset, ([pedido]) => downloadDataset(validarDownloadDeDataset(pedido)))
  registrarValor(CHANNELS.downloadList, listDownloads, () => [])
  registrarAcao(CHANNELS.downloadCancel, ([id]) => cancelDownload(exigirTexto(id, 'campo.download', 128)))
  registrarAcao(CHANNELS.downloadClear, clearDownloads)
}

function validarDownloadDeArquivo(valor: unknown): DownloadFileRequest {
  const { datasetId, datasetName, destDir, file } = exigirObjeto(valor, 'campo.download')
  return presentes({
    datasetId: exigirId(datasetId, 'campo.dataset'),
    datasetName: textoOpcional(datasetName, 'campo.nome_dataset', 400),
    destDir: textoOpcional(destDir, 'campo.pasta_destino', MAX_CAMINHO),
    file: validarArquivoRemoto(file),
  })
}

function validarDownloadDeDataset(valor: unknown): DownloadDatasetRequest {
  const { datasetId, tag, destDir, maxFiles } = exigirObjeto(valor, 'campo.download')
  return presentes({
    datasetId: exigirId(datasetId, 'campo.dataset'),
    tag: exigirTexto(tag, 'campo.versao', 128),
    destDir: textoOpcional(destDir, 'campo.pasta_destino', MAX_CAMINHO),
    maxFiles: inteiroOpcional(maxFiles, 'campo.limite_arquivos', 1, 100_000),
  })
}

function validarArquivoRemoto(valor: unknown): SnapshotFile {
  const { id, filename, size, urls, directory } = exigirObjeto(valor, 'campo.arquivo')
  return {
    filename: exigirTexto(filename, 'campo.nome_arquivo', 1024),
    id: typeof id === 'string' ? id.slice(0, 256) : '',
    size: numeroOuNulo(size),
    urls: (Array.isArray(urls) ? urls : [])
      .filter((url) => typeof url === 'string' && url.length >= 1 && url.length <= MAX_URL)
      .slice(0, MAX_URLS),
    directory: directory === true,
  }
}
