import { CHANNELS } from '../../bridge/channels'
import type { SurfaceOverlayRequest, VoxelSeriesRequest } from '../../shared/imaging'
import {
  exigirCaminho,
  exigirInteiro,
  exigirObjeto,
  optionalWholeNumber,
  recusar,
  registrarResult,
} from '../app'
import {
  isMask,
  readDicomFrame,
  readNifti,
  readNiftiOutline,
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

/** Maps of surfaces have one long axis; the reader knows the length of each. */
const MAX_INDICE_VOXEL = 2_147_483_647

export function registrarImagens(): void {
  registrarResult(CHANNELS.imgNifti, ([caminho]) => readNifti(exigirCaminho(caminho, 'campo.arquivo_nifti')))
  registrarResult(CHANNELS.imgNiftiOutline, ([caminho]) =>
    readNiftiOutline(exigirCaminho(caminho, 'campo.arquivo_nifti')),
  )
  registrarResult(CHANNELS.imgIsMask, ([caminho]) => isMask(exigirCaminho(caminho, 'campo.arquivo_nifti')))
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
    const indice = optionalWholeNumber(quadro, 'campo.quadro', 0, 100_000) ?? 0
    return readDicomFrame(exigirCaminho(caminho, 'campo.arquivo_dicom'), indice)
  })
  registrarResult(CHANNELS.imgRaster, ([caminho]) => readRaster(exigirCaminho(caminho, 'campo.imagem')))
  registrarResult(CHANNELS.imgSurface, ([caminho]) => readSurface(exigirCaminho(caminho, 'campo.superficie')))
  registrarResult(CHANNELS.imgSurfaceOverlay, ([pedido]) => readSurfaceOverlay(parseVertexMap(pedido)))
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

function parseVertexMap(valor: unknown): SurfaceOverlayRequest {
  const pedido = exigirObjeto(valor, 'campo.mapa_vertice')
  return {
    surfacePath: exigirCaminho(pedido.surfacePath, 'campo.superficie'),
    overlayPath: exigirCaminho(pedido.overlayPath, 'campo.mapa_vertice'),
    series: pedido.series === true,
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
