import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { ilhas, rotularComponentes } from './components'
import { edtQuadrada, INF_DT } from './distances'
import { preencherEntreFatias } from './interpolation'
import { margem } from './margins'
import { suavizar } from './smoothing'

interface Case {
  dims: Triple
  pixDims: Triple
  distance: number
  radius: number
  labels: string
  distances: string
  pieces: [faces: string, corners: string]
  changes: Record<string, [before: string, after: string]>
}

const script = join(import.meta.dirname, 'scipy-labels.py')
const cases: Case[] = JSON.parse(
  execFileSync('/usr/bin/python3', [script], { encoding: 'utf8', maxBuffer: 1e9 }),
)

function unpack(packed: string): Uint8Array {
  return new Uint8Array(Buffer.from(packed, 'base64'))
}

test('distances are those of SciPy, also on unequal voxels', () => {
  for (const { dims, pixDims, labels, distances } of cases) {
    const field = Float32Array.from(unpack(labels), (label) => (label === 1 ? 0 : INF_DT))
    edtQuadrada(field, dims, pixDims)
    const theirs = new Float32Array(unpack(distances).buffer)
    const error = field.reduce(
      (most, squared, i) => Math.max(most, Math.abs(Math.sqrt(squared) - theirs[i]!)),
      0,
    )
    expect(error).toBeLessThan(1e-5)
  }
})

test('pieces are those of SciPy, numbered by their first voxels', () => {
  for (const { dims, labels, pieces } of cases) {
    const ours = [6, 26].map((neighbours) => rotularComponentes(unpack(labels), dims, 1, neighbours))
    expect(ours.map(({ marca }) => Buffer.from(marca.buffer).toString('base64'))).toEqual(pieces)
    for (const { marca, tamanhos } of ours) {
      expect(tamanhos).toEqual(tamanhos.map((_, i) => marca.filter((number) => number === i + 1).length))
    }
  }
})

const locked = [3]
const tools: Record<string, (labels: Uint8Array, of: Case) => unknown> = {
  grow: (labels, { dims, pixDims, distance }) => margem(labels, dims, pixDims, 1, distance, locked),
  shrink: (labels, { dims, pixDims, distance }) => margem(labels, dims, pixDims, 1, -distance, locked),
  median: (labels, { dims, pixDims, radius }) =>
    suavizar(labels, dims, pixDims, 1, 'mediana', radius, locked),
  gaussian: (labels, { dims, pixDims, radius }) =>
    suavizar(labels, dims, pixDims, 1, 'gaussiana', radius / 2, locked),
  open: (labels, { dims, pixDims, radius }) => suavizar(labels, dims, pixDims, 1, 'abertura', radius, locked),
  close: (labels, { dims, pixDims, radius }) =>
    suavizar(labels, dims, pixDims, 1, 'fechamento', radius, locked),
  'largest by faces': (labels, { dims }) => ilhas(labels, dims, 1, 'maior', 0, 6, locked),
  'large by corners': (labels, { dims }) => ilhas(labels, dims, 1, 'remover_menores', 5.9, 26, locked),
  'fill by faces': (labels, { dims }) => ilhas(labels, dims, 1, 'preencher_buracos', 0, 6, locked),
  'fill by corners': (labels, { dims }) => ilhas(labels, dims, 1, 'preencher_buracos', 0, 26, locked),
  'between z': (labels, { dims, pixDims }) => preencherEntreFatias(labels, dims, pixDims, 1, 2, locked),
  'between y': (labels, { dims, pixDims }) => preencherEntreFatias(labels, dims, pixDims, 1, 1, locked),
  'between x': (labels, { dims, pixDims }) => preencherEntreFatias(labels, dims, pixDims, 1, 0, locked),
}
test.each(Object.entries(tools))('%s: the labels are those that SciPy gives', (name, tool) => {
  const wrong = cases.flatMap((one, i) => {
    const [before, after] = one.changes[name]!.map(unpack) as [Uint8Array, Uint8Array]
    tool(before, one)
    const voxels = after.filter((label, at) => label !== before[at]).length
    return voxels ? [{ case: i, dims: one.dims, voxels }] : []
  })
  expect(wrong).toEqual([])
})
