/*
 * Compares the segmentation tools, voxel by voxel, with results that a Python script computes with
 * SciPy. The script runs once, while this module loads, and prints its cases as JSON with the
 * arrays packed in base64. Each tool unpacks fresh labels for itself, because the tools write into
 * the array that they are given, and returns its labels beside the expected ones.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { type ClickSegmentOptions, cliqueParaSegmentar } from './click'
import { type ContourOptions, contornoSugerido } from './contour'
import { type PropagationOptions, propagarPorIntensidade } from './propagation'
import { type ComponentSplitOptions, separarEmComponentes } from './split'

interface Case {
  dims: Triple
  pixDims: Triple
  scan: string
  labels: string
  click: { at: Triple; options: ClickSegmentOptions; after: string }
  propagate: { before: string; options: PropagationOptions; after: string }
  split: { options: ComponentSplitOptions; after: string; kept: number[][] }
  contour: { scribble: string; options: ContourOptions; after: string }
}

const script = join(import.meta.dirname, 'scipy-regions.py')
/**
 * Node's default limit for a child's output is far smaller, and going beyond it makes the call
 * throw.
 */
const options = { encoding: 'utf8', maxBuffer: 1e9 } as const
const cases: Case[] = JSON.parse(execFileSync('/usr/bin/python3', [script], options))

/**
 * The copy gives the bytes a buffer of their own that starts at offset 0. A small Node `Buffer`
 * may be a view into a shared pool, and reading the scan through `.buffer` would then take in
 * foreign bytes.
 */
function unpack(packed: string): Uint8Array {
  return new Uint8Array(Buffer.from(packed, 'base64'))
}

const bloqueados = [3]
/** Each answers the labels as they are after the tool, and as they should be. */
const tools: Record<string, (scan: Float32Array, of: Case) => [ours: Uint8Array, theirs: string]> = {
  'a click': (scan, { dims, pixDims, labels, click }) => {
    const ours = unpack(labels)
    const all = { ...click.options, bloqueados }
    const { alterados } = cliqueParaSegmentar(scan, ours, dims, pixDims, click.at, 1, all)
    // `ours` has been overwritten by now, so the labels are unpacked again to count what the click
    // changed.
    expect(alterados).toBe(unpack(labels).filter((label, i) => label !== ours[i]).length)
    return [ours, click.after]
  },
  'propagation from slice to slice': (scan, { dims, propagate }) => {
    const ours = unpack(propagate.before)
    propagarPorIntensidade(scan, ours, dims, 1, { ...propagate.options, bloqueados })
    return [ours, propagate.after]
  },
  'the split into pieces': (_, { dims, pixDims, labels, split }) => {
    const ours = unpack(labels)
    const { componentes } = separarEmComponentes(ours, dims, pixDims, 1, { ...split.options, bloqueados })
    // The order of the pieces counts, too, not just their ids, sizes and boxes.
    expect(componentes.map(({ id, voxels, caixa }) => [id, voxels, ...caixa])).toEqual(split.kept)
    return [ours, split.after]
  },
  'the contour around a scribble': (scan, { dims, pixDims, contour }) => {
    const { previa, voxels } = contornoSugerido(
      scan,
      dims,
      pixDims,
      unpack(contour.scribble),
      contour.options,
    )
    expect(voxels).toBe(unpack(contour.after).filter(Boolean).length)
    // Without a proposal an empty mask stands in, so that SciPy must have found nothing either.
    return [previa ?? new Uint8Array(scan.length), contour.after]
  },
}

test.each(Object.entries(tools))('%s leaves the labels that SciPy gives', (_, tool) => {
  // Gathers the cases that differ instead of stopping at the first, so that a failure shows which
  // grids are affected and by how many voxels.
  const wrong = cases.flatMap((one, i) => {
    const [ours, theirs] = tool(new Float32Array(unpack(one.scan).buffer), one)
    const voxels = unpack(theirs).filter((label, at) => label !== ours[at]).length
    return voxels ? [{ case: i, dims: one.dims, voxels }] : []
  })
  expect(wrong).toEqual([])
})
