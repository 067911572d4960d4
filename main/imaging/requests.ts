import { CHANNELS } from '../../bridge/channels'
import type { ConversionOptions } from '../../shared/convert'
import type { SurfaceOverlayRequest, VoxelSeriesRequest } from '../../shared/imaging'
import type { SignalWindowRequest } from '../../shared/signals'
import { registrarResult } from '../app/requests/register'
import {
  exigirCaminho,
  exigirInteiro,
  exigirNumero,
  exigirObjeto,
  inteiroOpcional,
  recusar,
} from '../app/requests/validators'
import { numero } from '../app/translation'
import { convertFile } from '../convert'
import { registrarPreparo } from '../runtimes/setup-requests'
import { openRecording, readRecordingWindow } from '../signals'
import {
  readDicomFrame,
  readNifti,
  readNiftiVolumeAt,
  readRaster,
  readSurface,
  readSurfaceOverlay,
  readVoxelSeries,
  scanDicom,
  tractInfo,
  tractLoad,
  writeMask,
} from '.'

const MAX_CANAIS_SINAL = 512
const MAX_INDICE_VOXEL = 100_000

export function registrarImagens(): void {
  registrarResult(CHANNELS.imgNifti, ([caminho]) => readNifti(exigirCaminho(caminho, 'arquivo NIfTI')))
  registrarResult(CHANNELS.imgNiftiVolume, ([caminho, indice]) =>
    readNiftiVolumeAt(
      exigirCaminho(caminho, 'arquivo NIfTI'),
      exigirInteiro(indice, 'índice temporal', 0, 1_000_000),
    ),
  )
  registrarResult(CHANNELS.imgDicomScan, ([caminho]) =>
    scanDicom(exigirCaminho(caminho, 'pasta ou arquivo DICOM')),
  )
  registrarResult(CHANNELS.imgDicomFrame, ([caminho, quadro]) => {
    const indice = inteiroOpcional(quadro, 'quadro', 0, 100_000) ?? 0
    return readDicomFrame(exigirCaminho(caminho, 'arquivo DICOM'), indice)
  })
  registrarResult(CHANNELS.imgSignalOpen, ([caminho]) =>
    openRecording(exigirCaminho(caminho, 'arquivo de sinais')),
  )
  registrarResult(CHANNELS.imgSignalWindow, ([janela]) => readRecordingWindow(validarJanelaDeSinal(janela)))
  registrarResult(CHANNELS.imgRaster, ([caminho]) => readRaster(exigirCaminho(caminho, 'imagem')))
  registrarResult(CHANNELS.imgConvert, ([caminho, opcoes]) =>
    convertFile(exigirCaminho(caminho, 'arquivo a converter'), validarOpcoesDeConversao(opcoes)),
  )
  registrarResult(CHANNELS.imgSurface, ([caminho]) =>
    readSurface(exigirCaminho(caminho, 'superfície cortical')),
  )
  registrarResult(CHANNELS.imgSurfaceOverlay, ([pedido]) => readSurfaceOverlay(validarMapaPorVertice(pedido)))
  registrarResult(CHANNELS.tractInfo, ([caminho]) => tractInfo(exigirCaminho(caminho, 'arquivo')))
  registrarResult(CHANNELS.tractLoad, ([caminho, passo]) =>
    tractLoad(exigirCaminho(caminho, 'arquivo'), passo),
  )
  registrarPreparo()
  registrarResult(CHANNELS.imgWriteMask, ([pedido]) => {
    if (typeof pedido !== 'object' || pedido === null) recusar('erro.ipc.pedido_invalido')
    return writeMask(pedido)
  })
  registrarResult(CHANNELS.imgVoxelSeries, ([pedido]) => readVoxelSeries(validarVoxel(pedido)))
}

function validarJanelaDeSinal(valor: unknown): SignalWindowRequest {
  const janela = exigirObjeto(valor, 'janela de sinal')
  return {
    path: exigirCaminho(janela.path, 'arquivo'),
    startSeconds: exigirNumero(janela.startSeconds, 'início', 0, 1_000_000),
    durationSeconds: exigirNumero(janela.durationSeconds, 'duração', 0.001, 86_400),
    maxPoints: exigirInteiro(janela.maxPoints, 'pontos por canal', 16, 200_000),
    channels: validarCanais(janela.channels),
  }
}

function validarCanais(valor: unknown): number[] {
  if (!Array.isArray(valor)) recusar('erro.ipc.canais_invalidos')
  if (valor.length > MAX_CANAIS_SINAL) {
    recusar('erro.ipc.canais_demais', { limite: numero(MAX_CANAIS_SINAL) })
  }
  return valor.map((canal, i) => exigirInteiro(canal, `canal[${i}]`, 0, 100_000))
}

/** The options that force a reader are kept for the back end's own callers. */
function validarOpcoesDeConversao(valor: unknown): ConversionOptions {
  if (valor === null || valor === undefined) return {}
  return exigirObjeto(valor, 'opções de conversão').force === true ? { force: true } : {}
}

function validarMapaPorVertice(valor: unknown): SurfaceOverlayRequest {
  const pedido = exigirObjeto(valor, 'mapa por vértice')
  return {
    surfacePath: exigirCaminho(pedido.surfacePath, 'superfície cortical'),
    overlayPath: exigirCaminho(pedido.overlayPath, 'mapa por vértice'),
  }
}

function validarVoxel(valor: unknown): VoxelSeriesRequest {
  const { path, x, y, z } = exigirObjeto(valor, 'coordenadas do voxel')
  return {
    path: exigirCaminho(path, 'arquivo NIfTI'),
    x: exigirInteiro(x, 'x', 0, MAX_INDICE_VOXEL),
    y: exigirInteiro(y, 'y', 0, MAX_INDICE_VOXEL),
    z: exigirInteiro(z, 'z', 0, MAX_INDICE_VOXEL),
  }
}
