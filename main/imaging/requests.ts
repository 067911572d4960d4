import { CHANNELS } from '../../bridge/channels'
import type { ConversionOptions } from '../../shared/convert'
import type { SurfaceOverlayRequest, VoxelSeriesRequest } from '../../shared/imaging'
import type { SignalWindowRequest } from '../../shared/signals'
import {
  exigirCaminho,
  exigirInteiro,
  exigirNumero,
  exigirObjeto,
  inteiroOpcional,
  numero,
  recusar,
  registrarResult,
} from '../app'
import { convertFile } from '../convert'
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
/** Maps of surfaces have one long axis; the reader knows the length of each. */
const MAX_INDICE_VOXEL = 2_147_483_647

export function registrarImagens(): void {
  registrarResult(CHANNELS.imgNifti, ([caminho]) => readNifti(exigirCaminho(caminho, 'campo.arquivo_nifti')))
  registrarResult(CHANNELS.imgNiftiVolume, ([caminho, indice]) =>
    readNiftiVolumeAt(
      exigirCaminho(caminho, 'campo.arquivo_nifti'),
      exigirInteiro(indice, 'campo.indice_temporal', 0, 1_000_000),
    ),
  )
  registrarResult(CHANNELS.imgDicomScan, ([caminho]) =>
    scanDicom(exigirCaminho(caminho, 'campo.pasta_dicom')),
  )
  registrarResult(CHANNELS.imgDicomFrame, ([caminho, quadro]) => {
    const indice = inteiroOpcional(quadro, 'campo.quadro', 0, 100_000) ?? 0
    return readDicomFrame(exigirCaminho(caminho, 'campo.arquivo_dicom'), indice)
  })
  registrarResult(CHANNELS.imgSignalOpen, ([caminho]) =>
    openRecording(exigirCaminho(caminho, 'campo.arquivo_sinais')),
  )
  registrarResult(CHANNELS.imgSignalWindow, ([janela]) => readRecordingWindow(validarJanelaDeSinal(janela)))
  registrarResult(CHANNELS.imgRaster, ([caminho]) => readRaster(exigirCaminho(caminho, 'campo.imagem')))
  registrarResult(CHANNELS.imgConvert, ([caminho, opcoes]) =>
    convertFile(exigirCaminho(caminho, 'campo.arquivo_converter'), validarOpcoesDeConversao(opcoes)),
  )
  registrarResult(CHANNELS.imgSurface, ([caminho]) => readSurface(exigirCaminho(caminho, 'campo.superficie')))
  registrarResult(CHANNELS.imgSurfaceOverlay, ([pedido]) => readSurfaceOverlay(validarMapaPorVertice(pedido)))
  registrarResult(CHANNELS.tractInfo, ([caminho]) => tractInfo(exigirCaminho(caminho, 'campo.arquivo')))
  registrarResult(CHANNELS.tractLoad, ([caminho, passo]) =>
    tractLoad(exigirCaminho(caminho, 'campo.arquivo'), passo),
  )
  registrarResult(CHANNELS.imgWriteMask, ([pedido]) => {
    if (typeof pedido !== 'object' || pedido === null) recusar('erro.ipc.pedido_invalido')
    return writeMask(pedido)
  })
  registrarResult(CHANNELS.imgVoxelSeries, ([pedido]) => readVoxelSeries(validarVoxel(pedido)))
}

function validarJanelaDeSinal(valor: unknown): SignalWindowRequest {
  const janela = exigirObjeto(valor, 'campo.janela_sinal')
  return {
    path: exigirCaminho(janela.path, 'campo.arquivo'),
    startSeconds: exigirNumero(janela.startSeconds, 'campo.inicio', 0, 1_000_000),
    durationSeconds: exigirNumero(janela.durationSeconds, 'campo.duracao', 0.001, 86_400),
    maxPoints: exigirInteiro(janela.maxPoints, 'campo.pontos_canal', 16, 200_000),
    channels: validarCanais(janela.channels),
  }
}

function validarCanais(valor: unknown): number[] {
  if (!Array.isArray(valor)) recusar('erro.ipc.canais_invalidos')
  if (valor.length > MAX_CANAIS_SINAL) {
    recusar('erro.ipc.canais_demais', { limite: numero(MAX_CANAIS_SINAL) })
  }
  return valor.map((canal, i) => exigirInteiro(canal, `campo.canal[${i}]`, 0, 100_000))
}

/** The options that force a reader are kept for the back end's own callers. */
function validarOpcoesDeConversao(valor: unknown): ConversionOptions {
  if (valor === null || valor === undefined) return {}
  return exigirObjeto(valor, 'campo.opcoes_conversao').force === true ? { force: true } : {}
}

function validarMapaPorVertice(valor: unknown): SurfaceOverlayRequest {
  const pedido = exigirObjeto(valor, 'campo.mapa_vertice')
  return {
    surfacePath: exigirCaminho(pedido.surfacePath, 'campo.superficie'),
    overlayPath: exigirCaminho(pedido.overlayPath, 'campo.mapa_vertice'),
  }
}

function validarVoxel(valor: unknown): VoxelSeriesRequest {
  const { path, x, y, z } = exigirObjeto(valor, 'campo.coordenadas_voxel')
  return {
    path: exigirCaminho(path, 'campo.arquivo_nifti'),
    x: exigirInteiro(x, 'campo.x', 0, MAX_INDICE_VOXEL),
    y: exigirInteiro(y, 'campo.y', 0, MAX_INDICE_VOXEL),
    z: exigirInteiro(z, 'campo.z', 0, MAX_INDICE_VOXEL),
  }
}
