import type { Camera } from '../gpu'
import { COR_SUPERFICIE, type PreparedSurface } from './mesh'
import { normalizarCor, type PreparedOverlay } from './overlay'

/** Of the picture, which is as wide as high. */
export const LADO_PROJECAO_2D = 640

/** The limits and colours of a map of measurements. */
export interface Scale {
  /** 256 entries of red, green and blue. */
  colormap: ArrayLike<number>
  limInf: number
  limSup: number
  inverter: boolean
}

const BARE = packed(...normalizarCor(COR_SUPERFICIE))

/** A pixel for each vertex. */
export function coresCpuPorVertice(
  vertexCount: number,
  overlay: PreparedOverlay | null,
  { colormap, limInf, limSup, inverter }: Scale,
): Uint32Array {
  if (overlay?.cores) return new Uint32Array(overlay.cores.buffer)
  const colours = new Uint32Array(vertexCount).fill(BARE)
  if (!overlay?.compativel) return colours
  const table = Uint32Array.from({ length: 256 }, (_, i) => {
    const at = 3 * (inverter ? 255 - i : i)
    return packed(colormap[at]!, colormap[at + 1]!, colormap[at + 2]!)
  })
  const { data } = overlay.fonte
  const range = Math.max(limSup - limInf, 1e-8)
  for (let i = 0; i < vertexCount; i++) {
    const value = data[i]!
    if (!(value >= limInf && value < Infinity)) continue
    colours[i] = table[Math.round(255 * Math.min(1, (value - limInf) / range))]!
  }
  return colours
}

export interface CpuProjection {
  imagem: ImageData
  /** Of each pixel; farther is more. */
  depthMap: Float32Array
}

export function criarProjecaoCpu(): CpuProjection {
  return {
    imagem: new ImageData(LADO_PROJECAO_2D, LADO_PROJECAO_2D),
    depthMap: new Float32Array(LADO_PROJECAO_2D ** 2),
  }
}

/** Draws each vertex as a lit square, large enough that the far side of a coarse mesh doesn't show through. */
export function rasterizarCpu(
  { imagem, depthMap }: CpuProjection,
  { vertices, normals, vertexCount, center, raio }: PreparedSurface,
  rotacao: Camera,
  colours: Uint32Array,
) {
  const side = LADO_PROJECAO_2D
  const pixels = new Uint32Array(imagem.data.buffer)
  pixels.fill(0)
  depthMap.fill(Infinity)
  const scale = side / (2 * raio)
  const splat = Math.min(24, Math.ceil((1.3 * side) / Math.sqrt(vertexCount)))
  const half = (splat - 1) / 2
  const [cx, cy, cz] = center
  const [ax, ay, az, bx, by, bz, tx, ty, tz] = Array.from(rotacao) as Nine
  for (let vertex = 0; vertex < vertexCount; vertex++) {
    const at = 3 * vertex
    const x = vertices[at]! - cx
    const y = vertices[at + 1]! - cy
    const z = vertices[at + 2]! - cz
    const column = (ax * x + ay * y + az * z + raio) * scale - half
    const row = (raio - (bx * x + by * y + bz * z)) * scale - half
    // What is no number lies nowhere.
    if (!(column < side && row < side)) continue
    const left = Math.max(0, Math.trunc(column))
    const top = Math.max(0, Math.trunc(row))
    const depth = Math.fround(-(tx * x + ty * y + tz * z))
    const light = 0.34 + 0.66 * Math.abs(tx * normals[at]! + ty * normals[at + 1]! + tz * normals[at + 2]!)
    const colour = dimmed(colours[vertex]!, Math.min(1, light))
    const width = Math.min(side, left + splat) - left
    const end = Math.min(side, top + splat) * side
    for (let start = top * side + left; start < end; start += side) {
      for (let pixel = start; pixel < start + width; pixel++) {
        if (!(depthMap[pixel]! > depth)) continue
        depthMap[pixel] = depth
        pixels[pixel] = colour
      }
    }
  }
}

type Nine = [number, number, number, number, number, number, number, number, number]

function dimmed(colour: number, light: number): number {
  return packed(
    Math.round((colour & 255) * light),
    Math.round(((colour >> 8) & 255) * light),
    Math.round(((colour >> 16) & 255) * light),
  )
}

/** As it lies in memory; every machine we run on has its lowest byte first. */
function packed(red: number, green: number, blue: number): number {
  return ((255 << 24) | (blue << 16) | (green << 8) | red) >>> 0
}
