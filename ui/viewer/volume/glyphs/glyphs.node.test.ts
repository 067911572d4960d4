import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Affine } from '../../../../shared/imaging'
import { avaliarAmplitude, baseHarmonicos, lmaxDeCoeficientes, nCoeficientes } from './harmonics'
import { coresDasDirecoes, createCutter, direcoesNoPlano } from './sections'
import { esferaGeodesica, nufoDaFodf } from './sphere'

test('coefficients are read as DIPY writes them', () => {
  const { direcoes } = esferaGeodesica(1)
  const script = join(import.meta.dirname, 'dipy-harmonics.py')
  const input = JSON.stringify([8, [...direcoes]])
  const theirs: number[] = JSON.parse(execFileSync('/usr/bin/python3', [script], { input, encoding: 'utf8' }))
  const ours = baseHarmonicos(direcoes, 8)
  expect(ours).toHaveLength(42 * 45)
  expect(Math.max(...theirs.map((value, i) => Math.abs(value - ours[i]!)))).toBeLessThan(1e-6)
  expect([1, 28, 45, 153, 2, 190].map(lmaxDeCoeficientes)).toEqual([0, 6, 8, 16, null, null])
})

test('a file by MRtrix is drawn in the directions that MRtrix reads out of it', () => {
  // Turned about two axes, with the first one stored from right to left.
  const affine: Affine = [
    [-1.6, -0.72, 0.96, 5],
    [-1.2, 0.96, -1.28, 0],
    [0, 1.6, 1.2, -8],
    [0, 0, 0, 1],
  ]
  const coefficients = Array.from({ length: 45 }, (_, c) => (c === 0 ? 3 : Math.sin(7 * c)))
  const planes = ['axial', 'coronal', 'sagittal'] as const
  const rings = planes.flatMap((plane) => [...direcoesNoPlano(plane, 32)])
  const script = join(import.meta.dirname, 'mrtrix-amplitudes.py')
  const input = JSON.stringify([coefficients, affine, rings])
  const theirs: number[] = JSON.parse(execFileSync('/usr/bin/python3', [script], { input, encoding: 'utf8' }))

  const sub = coefficients.map((value) => Float32Array.of(value))
  const { cut } = createCutter({ sub, dims: [1, 1, 1], lmax: 8, mrtrix: affine }, 32, new Map())
  for (const [i, plano] of planes.entries()) {
    const around = theirs.slice(32 * i, 32 * (i + 1))
    const { glifos } = cut({ plano, corte: 0, col0: 0, col1: 0, linha0: 0, linha1: 0 }, 1, false)
    const highest = Math.max(...around)
    for (const [direction, amplitude] of around.entries())
      expect(glifos[0]!.raios[direction]).toBeCloseTo(Math.max(0, amplitude) / highest, 4)
  }
})

/** Coefficients of narrow lobes along the directions, each with its height. */
function lobes(...along: [x: number, y: number, z: number, height: number][]): Float32Array {
  const coefficients = new Float32Array(nCoeficientes(8))
  for (const [x, y, z, height] of along) {
    const size = Math.hypot(x, y, z)
    const basis = baseHarmonicos(new Float32Array([x / size, y / size, z / size]), 8)
    for (let c = 0; c < basis.length; c++) coefficients[c]! += height * basis[c]!
  }
  return coefficients
}

test('fibres that cross are told apart', () => {
  const sphere = esferaGeodesica()
  const basis = baseHarmonicos(sphere.direcoes, 8)
  const count = (coefficients: Float32Array) => {
    const amplitudes = new Float32Array(162)
    avaliarAmplitude(basis, coefficients, amplitudes)
    return nufoDaFodf(sphere, amplitudes)
  }
  expect(count(lobes([0, 0, 1, 1]))).toBe(1)
  expect(count(lobes([0, 0, 1, 1], [1, 0, 0, 1]))).toBe(2)
  expect(count(lobes([0, 0, 1, 1], [1, 0, 0, 0.3]))).toBe(1)
  expect(count(lobes([0, 0, 1, 1], [1, 0, 0, 1], [0, 1, 0, 1]))).toBe(3)
  expect(count(new Float32Array(45))).toBe(0)
})

test('a glyph points along its fibre, and only voxels in view have one', () => {
  const dims = [40, 30, 3] as const
  const fibre = lobes([1, 1, 0, 1])
  const crossing = lobes([1, 0, 0, 1], [0, 1, 0, 1])
  const sub = Array.from({ length: 45 }, (_, c) => new Float32Array(3600).fill(fibre[c]!))
  const at = 20 + 40 * (15 + 30)
  for (const [c, volume] of sub.entries()) {
    volume[at] = crossing[c]!
    // Where there is no fibre, noise has peaks of its own.
    volume[at - 1] = 0.1 * crossing[c]!
  }
  sub[0]![at + 1] = 0
  const { cut } = createCutter({ sub, dims, lmax: 8 }, 32, new Map())
  const window = { plano: 'axial', corte: 1, col0: 18.2, col1: 21.5, linha0: 13, linha1: 15 } as const
  const { glifos, passo } = cut(window, 2, false)
  // Columns 18 to 22, rows 13 to 15, but for the voxel without fibres.
  expect([glifos.length, passo]).toEqual([14, 1])
  const { raios } = glifos[0]!
  // 45° of 360, and its opposite.
  expect([raios[4], raios[20]]).toEqual([2, 2])
  expect(cut(window, 2, true).glifos).toMatchObject([{ col: 20, linha: 14 }])
  const all = cut({ ...window, col0: 0, col1: 39, linha0: 0, linha1: 29 }, 2, false)
  expect([all.passo, all.glifos.length]).toEqual([2, 300])
})

test('colours follow the body, however the file is stored', () => {
  // The first axis runs to the back, the second up, the third to the right.
  const affine: Affine = [
    [0, 0, 2, 0],
    [-3, 0, 0, 0],
    [0, 1, 0, 0],
    [0, 0, 0, 1],
  ]
  const colours = (affine: Affine) => [...coresDasDirecoes(direcoesNoPlano('axial', 4), affine).slice(0, 6)]
  expect(colours(affine)).toEqual([0, 255, 0, 0, 0, 255])
  const nowhere = affine.map((row) => row.map(() => Number.NaN)) as unknown as Affine
  expect(colours(nowhere)).toEqual([255, 0, 0, 0, 255, 0])
})
