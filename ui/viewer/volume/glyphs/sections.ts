import type { Affine } from '../../../../shared/imaging'
import { AXES, type Plane } from '../../kit/plane'
import { paintDirection } from '../../streamlines/direction'
import { avaliarAmplitude, baseHarmonicos, nCoeficientes } from './harmonics'
import { esferaGeodesica, type GeodesicSphere, nufoDaFodf } from './sphere'

/** Beyond it, every second voxel is drawn, or every third. */
const LIMITE_GLIFOS_PADRAO = 400
/** Without fibres noise has peaks too, all of them lower than this share of a fibre's. */
const LEAST_HEIGHT = 0.25

/** The orientations of fibres in each voxel, as coefficients of spherical harmonics. */
export interface FodfField {
  /** For each coefficient its volume, x fastest. */
  sub: Float32Array[]
  dims: readonly [number, number, number]
  lmax: number
  /** How the volume lies in the scanner, by whose axes MRtrix means its coefficients. Others mean the volume's own. */
  mrtrix?: Affine
}

/** The part of one slice that is in view: columns and rows of its picture, which may be broken numbers. */
export interface GlyphWindow {
  plano: Plane
  corte: number
  col0: number
  col1: number
  linha0: number
  linha1: number
}

export interface SliceGlyph {
  col: number
  linha: number
  /** In the unit of `raio`, one for each direction around the slice. */
  raios: Float32Array
}

export interface SliceGlyphs {
  glifos: SliceGlyph[]
  passo: number
}

/** Cuts glyphs out of a field: what is costly is kept with it. */
export interface GlyphCutter {
  cut(window: GlyphWindow, raio: number, soCruzamentos: boolean): SliceGlyphs
}

export function createCutter(campo: FodfField, nDirecoes: number, peaks: Map<number, number>): GlyphCutter {
  const { sub, dims, lmax } = campo
  const [nx, ny] = dims
  const coefficients = new Float32Array(nCoeficientes(lmax))
  const bases: Partial<Record<Plane, Float32Array>> = {}
  let around: { sphere: GeodesicSphere; basis: Float32Array; out: Float32Array; least: number } | null = null

  const read = (index: number) => {
    for (let c = 0; c < coefficients.length; c++) {
      const value = sub[c]![index]!
      coefficients[c] = Number.isFinite(value) ? value : 0
    }
  }

  const lookAround = () => {
    const sphere = esferaGeodesica()
    const basis = basisAlong(sphere.direcoes, campo)
    const out = new Float32Array(sphere.vizinhos.length)
    const heights = []
    for (const index of sampleOf(sub[0]!)) {
      read(index)
      avaliarAmplitude(basis, coefficients, out)
      heights.push(Math.max(...out))
    }
    heights.sort((a, b) => a - b)
    // The very highest may be a fault of the scan.
    const fibre = heights[Math.floor(0.98 * heights.length)] ?? 0
    return { sphere, basis, out, least: LEAST_HEIGHT * fibre }
  }

  /** Of one voxel, computed once. */
  const countPeaks = (index: number) => {
    const known = peaks.get(index)
    if (known !== undefined) return known
    around ??= lookAround()
    const { sphere, basis, out, least } = around
    read(index)
    avaliarAmplitude(basis, coefficients, out)
    const count = Math.max(...out) < least ? 0 : nufoDaFodf(sphere, out)
    peaks.set(index, count)
    return count
  }

  return {
    cut({ plano, corte, col0, col1, linha0, linha1 }, raio, soCruzamentos) {
      const { column, row, slice } = AXES[plano]
      bases[plano] ??= basisAlong(direcoesNoPlano(plano, nDirecoes), campo)
      const basis = bases[plano]
      const within = (at: number, count: number) => Math.max(0, Math.min(count - 1, at))
      const [c0, c1] = [within(Math.floor(col0), dims[column]), within(Math.ceil(col1), dims[column])]
      const [r0, r1] = [within(Math.floor(linha0), dims[row]), within(Math.ceil(linha1), dims[row])]
      const visible = Math.max(0, c1 - c0 + 1) * Math.max(0, r1 - r0 + 1)
      const passo = Math.max(1, Math.ceil(Math.sqrt(visible / LIMITE_GLIFOS_PADRAO)))
      const glifos: SliceGlyph[] = []
      const voxel = [0, 0, 0]
      voxel[slice] = corte
      for (let linha = r0; linha <= r1; linha += passo) {
        for (let col = c0; col <= c1; col += passo) {
          voxel[column] = col
          voxel[row] = dims[row] - 1 - linha
          const index = voxel[0]! + nx * (voxel[1]! + ny * voxel[2]!)
          // The first one is the mean over all directions.
          if (!(Math.abs(sub[0]![index]!) > 0)) continue
          if (soCruzamentos && countPeaks(index) < 2) continue
          read(index)
          const raios = new Float32Array(nDirecoes)
          avaliarAmplitude(basis, coefficients, raios)
          if (scale(raios, raio)) glifos.push({ col, linha, raios })
        }
      }
      return { glifos, passo }
    },
  }
}

/** For directions along the volume's axes. */
function basisAlong(directions: Float32Array, { lmax, mrtrix }: FodfField): Float32Array {
  return mrtrix ? baseHarmonicos(inBody(directions, mrtrix), lmax, true) : baseHarmonicos(directions, lmax)
}

/** Voxels that have a glyph, from all over the field: enough to tell how high fibres rise. */
function sampleOf(mean: Float32Array): number[] {
  let filled = 0
  for (let i = 0; i < mean.length; i++) if (Math.abs(mean[i]!) > 0) filled++
  const step = Math.max(1, Math.floor(filled / 5000))
  const sample: number[] = []
  for (let i = 0, seen = 0; i < mean.length; i++) {
    if (Math.abs(mean[i]!) > 0 && seen++ % step === 0) sample.push(i)
  }
  return sample
}

/** Makes the longest radius `longest`; what is negative isn't drawn. Answers whether anything is left. */
function scale(radii: Float32Array, longest: number): boolean {
  let highest = 0
  for (let i = 0; i < radii.length; i++) highest = Math.max(highest, radii[i]!)
  if (!(highest > 0)) return false
  for (let i = 0; i < radii.length; i++) radii[i] = Math.max(0, (radii[i]! * longest) / highest)
  return true
}

/** Around a slice, counter-clockwise from the right of its picture, along the axes of the volume. */
export function direcoesNoPlano(plano: Plane, count: number): Float32Array {
  const { column, row } = AXES[plano]
  const directions = new Float32Array(3 * count)
  for (let i = 0; i < count; i++) {
    const angle = (2 * Math.PI * i) / count
    directions[3 * i + column] = Math.cos(angle)
    directions[3 * i + row] = Math.sin(angle)
  }
  return directions
}

/** Of directions along the volume's axes: as they run in the body, however the file is stored. */
export function coresDasDirecoes(directions: Float32Array, affine: Affine): Uint8Array {
  const along = inBody(directions, affine)
  const colours = new Uint8Array(along.length)
  for (let i = 0; i < along.length; i += 3)
    paintDirection(colours, i, along[i]!, along[i + 1]!, along[i + 2]!)
  return colours
}

function inBody(directions: Float32Array, affine: Affine): Float32Array {
  const axes = [0, 1, 2].map((axis) => {
    const column = affine.slice(0, 3).map((row) => row[axis]!)
    const size = Math.hypot(...column)
    // A file that doesn't say how it lies shows its own axes.
    return size > 0 ? column.map((part) => part / size) : [0, 1, 2].map((other) => Number(other === axis))
  })
  return directions.map((_, i) => {
    const first = i - (i % 3)
    return [0, 1, 2].reduce((sum, axis) => sum + directions[first + axis]! * axes[axis]![i % 3]!, 0)
  })
}
