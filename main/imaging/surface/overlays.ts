import { stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { SurfaceOverlay } from '../../../shared/imaging'
import { fileReasonOf, log, numero, Refusal, safeResolve, t } from '../../app'
import { lerBloco, paraFloat32 } from './blocks'
import { extremos } from './geometry'
import { localizarMalha, type MeshLocation } from './locate'
import { MAX_VERTICES, type OverlayDeclaration } from './manifest'

/** The maps that a manifest declares. One that cannot be read is left out, with a line in the log. */
export async function carregarOverlays({ folder, manifest }: MeshLocation): Promise<SurfaceOverlay[]> {
  const overlays: SurfaceOverlay[] = []
  for (const declaration of manifest.overlays) {
    const ignored = (reason: string) =>
      log.warn(`[superfície] Overlay "${declaration.name}" ignorado: ${reason}`)
    let values: Float32Array
    try {
      values = paraFloat32(await lerBloco(folder, declaration.file))
    } catch (error) {
      ignored(fileReasonOf(error))
      continue
    }
    if (values.length !== manifest.vertexCount) {
      ignored(`${values.length} valores para ${manifest.vertexCount} vértices.`)
      continue
    }
    overlays.push(await montarOverlay(declaration.name, values, declaration))
  }
  return overlays
}

/** One more map for a surface: a raw block, or a file of any format that holds maps. */
export async function carregarOverlayAvulso(
  overlayPath: unknown,
  { source, manifest }: MeshLocation,
): Promise<SurfaceOverlay> {
  const path = safeResolve(overlayPath)
  if (!path) throw new Refusal('caminho-invalido', t('erro.superficie.overlay_caminho_invalido'))
  const arquivo = basename(path)
  let name: string
  let values: Float32Array
  let declaration: OverlayDeclaration | undefined
  let hemisphere: SurfaceOverlay['hemisphere']
  if (/\.f32$/i.test(path) && (await stat(path).catch(() => null))?.isFile()) {
    name = arquivo.slice(0, -4)
    values = paraFloat32(await lerBloco(dirname(path), arquivo))
  } else {
    const located = await localizarMalha(path, {
      vertices_esperados: manifest.vertexCount,
      ...(source && { malha_base: source }),
    })
    declaration = escolherOverlay(located.manifest.overlays, arquivo)
    if (!declaration) throw new Refusal('overlay-ausente', t('erro.superficie.overlay_ausente', { arquivo }))
    name = declaration.name
    hemisphere = located.manifest.hemisphere
    values = paraFloat32(await lerBloco(located.folder, declaration.file))
  }
  if (values.length > MAX_VERTICES) {
    const medidas = { valores: numero(values.length), limite: numero(MAX_VERTICES) }
    throw new Refusal('overlay-grande', t('erro.superficie.overlay_grande', medidas))
  }
  if (values.length !== manifest.vertexCount) {
    const medidas = {
      nome: name,
      valores: numero(values.length),
      vertices: numero(manifest.vertexCount),
    }
    throw new Refusal('overlay-incompativel', t('erro.superficie.overlay_incompativel', medidas))
  }
  return { ...(await montarOverlay(name, values, declaration)), hemisphere }
}

/** Maps of many instants in one raw block. */
export async function readSeries(blockPath: unknown): Promise<SurfaceOverlay> {
  const path = safeResolve(blockPath)
  if (!path) throw new Refusal('caminho-invalido', t('erro.superficie.overlay_caminho_invalido'))
  const name = basename(path)
  return montarOverlay(name, paraFloat32(await lerBloco(dirname(path), name)))
}

/** Of several maps, the one that the file is named after. */
function escolherOverlay(
  declarations: OverlayDeclaration[],
  fileName: string,
): OverlayDeclaration | undefined {
  if (declarations.length < 2) return declarations[0]
  const lower = fileName.toLowerCase()
  const dot = lower.lastIndexOf('.')
  const base = dot < 0 ? lower : lower.slice(0, dot)
  const suffix = lower.slice(dot + 1)
  const matches = ({ name, file }: OverlayDeclaration) =>
    name.toLowerCase() === base ||
    file.toLowerCase().includes(base) ||
    (suffix !== '' && name.toLowerCase().endsWith(suffix))
  return declarations.find(matches) ?? declarations.at(-1)
}

async function montarOverlay(
  name: string,
  data: Float32Array,
  declaration?: OverlayDeclaration,
): Promise<SurfaceOverlay> {
  const { min: declaredMin, max: declaredMax, kind = 'continuo', labels = [] } = declaration ?? {}
  const declared = declaredMin !== undefined && declaredMax !== undefined
  const [min, max] = declared ? [declaredMin, declaredMax] : await extremos(data)
  return { name, data, min, max, kind, ...(kind === 'rotulos' && labels.length > 0 && { labels }) }
}
