import type { SurfaceMesh, SurfaceOverlay, SurfaceOverlayRequest } from '../../../shared/imaging'
import { type IpcResult, messageOf } from '../../../shared/result'
import { envelope, fileReasonOf, log, Refusal, t } from '../../app'
import { lerBloco, paraFloat32, paraUint32 } from './blocks'
import { calcularLimites, calcularNormais, invalidIndex } from './geometry'
import { localizarMalha, type MeshLocation } from './locate'
import { carregarOverlayAvulso, carregarOverlays, readSeries } from './overlays'

/** A mesh with the maps that belong to it, from our own form or any format that can be converted into it. */
export function readSurface(filePath: string): Promise<IpcResult<SurfaceMesh>> {
  const read = async (): Promise<SurfaceMesh> => {
    const location = await localizarMalha(filePath)
    const { manifest } = location
    const vertices = await readVertices(location)
    const faces = await readFaces(location)
    const normals = await carregarNormais(location, vertices, faces)
    const bounds = manifest.bounds ?? (await calcularLimites(vertices))
    const [minX, minY, minZ, maxX, maxY, maxZ] = bounds
    return {
      filePath: location.path,
      format: manifest.format,
      vertexCount: manifest.vertexCount,
      faceCount: manifest.faceCount,
      vertices,
      faces,
      normals,
      bounds,
      center: [(minX + maxX) / 2, (minY + maxY) / 2, (minZ + maxZ) / 2],
      hemisphere: manifest.hemisphere,
      structure: manifest.structure,
      overlays: await carregarOverlays(location),
    }
  }
  return envelope(read, (error) => {
    const detalhe = fileReasonOf(error)
    log.error('[superfície] Falha inesperada ao ler a malha:', messageOf(error))
    return new Refusal('superficie-falhou', t('erro.superficie.leitura_falhou', { detalhe }))
  })
}

/** One more map for a surface that is shown already. */
export function readSurfaceOverlay(request: SurfaceOverlayRequest): Promise<IpcResult<SurfaceOverlay>> {
  const read = async () =>
    request.series
      ? readSeries(request.overlayPath)
      : carregarOverlayAvulso(request.overlayPath, await localizarMalha(request.surfacePath))
  return envelope(read, (error) => {
    const detalhe = fileReasonOf(error)
    log.error('[superfície] Falha inesperada ao ler o overlay:', messageOf(error))
    return new Refusal('overlay-falhou', t('erro.superficie.overlay_leitura_falhou', { detalhe }))
  })
}

async function readVertices({ folder, manifest }: MeshLocation): Promise<Float32Array> {
  const vertices = paraFloat32(await lerBloco(folder, manifest.files.vertices))
  const esperados = 3 * manifest.vertexCount
  if (vertices.length === esperados) return vertices
  const medidas = { valores: vertices.length, vertices: manifest.vertexCount, esperados }
  throw new Refusal('malha-incompleta', t('erro.superficie.vertices_incompletos', medidas))
}

async function readFaces({ folder, manifest }: MeshLocation): Promise<Uint32Array> {
  const faces = paraUint32(await lerBloco(folder, manifest.files.faces))
  const esperados = 3 * manifest.faceCount
  if (faces.length !== esperados) {
    const medidas = { indices: faces.length, triangulos: manifest.faceCount, esperados }
    throw new Refusal('malha-incompleta', t('erro.superficie.faces_incompletas', medidas))
  }
  const indice = await invalidIndex(faces, manifest.vertexCount)
  if (indice === undefined) return faces
  const medidas = { indice, maximo: manifest.vertexCount - 1 }
  throw new Refusal('malha-corrompida', t('erro.superficie.indice_invalido', medidas))
}

/** Those of the mesh when they can be read, else our own. */
async function carregarNormais(
  { folder, manifest }: MeshLocation,
  vertices: Float32Array,
  faces: Uint32Array,
): Promise<Float32Array> {
  const block = manifest.files.normals && (await lerBloco(folder, manifest.files.normals).catch(() => null))
  if (block) {
    const normals = paraFloat32(block)
    if (normals.length === vertices.length) return normals
    log.warn(
      `[superfície] Normais descartadas: ${normals.length} valores para ${vertices.length} coordenadas. As normais serão recalculadas.`,
    )
  }
  return calcularNormais(vertices, faces)
}
