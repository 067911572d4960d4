import type { SurfaceLabel, SurfaceOverlay, Triple } from '../../../shared/imaging'
import { t } from '../../shell'
import { sample } from '../kit'
import { COR_SUPERFICIE } from './mesh'

/** One region of an atlas. */
export interface LabelLegendItem {
  valor: number
  /** Empty when the file names no such region. */
  nome: string
  /** From 0 to 255. */
  cor: Triple
  /** How many vertices belong to it. */
  contagem: number
}

/** A map of one value a vertex, ready to be drawn. */
export interface PreparedOverlay {
  fonte: SurfaceOverlay
  /** It has as many values as the mesh has vertices; another one colours nothing. */
  compativel: boolean
  min: number
  max: number
  /** Percentiles. */
  p2: number
  p98: number
  /** Of an atlas: red, green, blue and 255 for each vertex. */
  cores: Uint8Array | null
  /** The largest region first. */
  legenda: LabelLegendItem[]
}

export function prepararSobreposicao(fonte: SurfaceOverlay, vertexCount: number): PreparedOverlay {
  const { data, kind, labels = [] } = fonte
  const compativel = data.length === vertexCount
  const isAtlas = kind === 'rotulos' && compativel
  return {
    fonte,
    compativel,
    ...rangeOf(fonte),
    ...percentis(data),
    ...(isAtlas ? colourRegions(data, labels) : { cores: null, legenda: [] }),
  }
}

function rangeOf({ data, min, max }: SurfaceOverlay): { min: number; max: number } {
  if (min <= max) return { min, max }
  let least = Infinity
  let greatest = -Infinity
  for (let i = 0; i < data.length; i++) {
    const value = data[i]!
    if (!Number.isFinite(value)) continue
    if (value < least) least = value
    if (value > greatest) greatest = value
  }
  return least <= greatest ? { min: least, max: greatest } : { min: 0, max: 1 }
}

/** So many values tell the percentiles of any map. */
const SAMPLE = 20_000

export function percentis(values: Float32Array): { p2: number; p98: number } {
  const step = Math.max(1, Math.floor(values.length / SAMPLE))
  const sorted = new Float32Array(Math.ceil(values.length / step))
  let count = 0
  for (let i = 0; i < values.length; i += step) {
    if (Number.isFinite(values[i])) sorted[count++] = values[i]!
  }
  if (count === 0) return { p2: 0, p98: 1 }
  const finite = sorted.subarray(0, count).sort()
  const at = (share: number) => finite[Math.round(share * (count - 1))]!
  return { p2: at(0.02), p98: at(0.98) }
}

function colourRegions(values: Float32Array, labels: SurfaceLabel[]) {
  const named = new Map(labels.map((label) => [label.value, label]))
  const regions = new Map<number, LabelLegendItem>()
  const cores = new Uint8Array(4 * values.length)
  const packed = new Uint32Array(cores.buffer)
  let region: LabelLegendItem | undefined
  let colour = 0
  for (let i = 0; i < values.length; i++) {
    const valor = values[i]!
    // Neighbours mostly belong to one region.
    if (!region || region.valor !== valor) {
      region = regions.get(valor)
      if (!region) {
        const label = named.get(valor)
        const cor = normalizarCor(label?.color ?? COR_SUPERFICIE)
        region = { valor, nome: label?.name ?? '', cor, contagem: 0 }
        regions.set(valor, region)
      }
      const [red, green, blue] = region.cor
      colour = ((255 << 24) | (blue << 16) | (green << 8) | red) >>> 0
    }
    region.contagem++
    packed[i] = colour
  }
  return { cores, legenda: [...regions.values()].sort((a, b) => b.contagem - a.contagem) }
}

/** Files give colours from 0 to 255 or from 0 to 1. Here they are bytes. */
export function normalizarCor(colour: readonly [number, number, number]): Triple {
  const scale = Math.max(...colour) > 1.001 ? 1 : 255
  const byte = (part: number) => Math.round(Math.max(0, Math.min(255, part * scale)))
  return [byte(colour[0]), byte(colour[1]), byte(colour[2])]
}

export function nomeDaRegiao({ nome, valor }: LabelLegendItem): string {
  return nome || t('superficie.legenda.regiao', { valor: sample(valor) })
}
