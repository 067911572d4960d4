/*
 * Pins down what counts as filled, when the outer faces count as noisy and which files pass as
 * label masks. The first test hands arrays straight to the measurement; the other two write small
 * volumes to temporary folders and read them back through the functions under test.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { volume, writerTo } from './fixture'
import { isMask } from './is-mask'
import { medirFundo, readNiftiOutline } from './outline'

test('a background is noisy when more than two in a hundred of its outermost voxels are filled', async () => {
  const cube = new Float32Array(1000)
  // Within one face: each counts once of 600.
  for (let i = 0; i < 12; i++) cube[11 + (i % 8) + 10 * Math.floor(i / 8)] = 1
  // Exactly at the limit: 12 of 600 is 0.02, and only more than that is noisy.
  expect(await medirFundo(cube, [10, 10, 10])).toEqual({ fracaoNaoNula: 0.012, fundoRuidoso: false })
  // Voxel (5, 5, 5) lies inside, so the total grows but the faces don't; NaN differs from zero and
  // counts as filled.
  cube[555] = Number.NaN
  expect(await medirFundo(cube, [10, 10, 10])).toEqual({ fracaoNaoNula: 0.013, fundoRuidoso: false })
  // Voxel (8, 8, 0) is the thirteenth on that face, and 13 of 600 is about 0.0217.
  cube[88] = 1
  expect((await medirFundo(cube, [10, 10, 10])).fundoRuidoso).toBe(true)
  // A corner of a single slice lies on four faces, of 64 visits.
  expect((await medirFundo(new Int16Array(16).fill(1, 0, 1), [4, 4, 1])).fundoRuidoso).toBe(true)
})

test('what is filled are the values, not the numbers that stand for them', async () => {
  const write = writerTo(mkdtempSync(join(tmpdir(), 'outlines-')))
  const voxels = new Uint8Array([0, 0, 5, 5, 5, 5, 5, 5])
  const scaled = (slope: number, intercept: number) => (header: Buffer) => {
    header.writeFloatLE(slope, 112)
    header.writeFloatLE(intercept, 116)
    // The first voxel size, expected back as the 2 in `pixDims`.
    header.writeFloatLE(2, 80)
  }
  const shares = []
  for (const [i, fields] of [scaled(0, 0), scaled(2, 0), scaled(1, -5)].entries()) {
    const answer = await readNiftiOutline(write(`${i}.nii`, volume({ voxels, fields })))
    expect(answer).toMatchObject({ ok: true, data: { dims: [2, 2, 2], pixDims: [2, 1, 1] } })
    shares.push(answer.ok && answer.data.fracaoNaoNula)
  }
  // Six of the eight stored numbers are 5. An intercept of -5 turns these into 0 and the two zeros
  // into -5, so two of eight are filled.
  expect(shares).toEqual([0.75, 0.75, 0.25])
})

test('labels are a mask, a scan of whole numbers and a map around zero are not', async () => {
  const write = writerTo(mkdtempSync(join(tmpdir(), 'masks-')))
  const cases: [values: number[], expected: boolean][] = [
    [[0, 1, 1, 2, 2, 2035, 0, 0], true],
    [[0, -1, 1, 2, 0, 0, 0, 0], false],
    [[0, 0.5, 1, 1, 0, 0, 0, 0], false],
    [Array.from({ length: 300 }, (_, i) => i), false],
  ]
  for (const [i, [values, expected]] of cases.entries()) {
    // The raw bytes of 32-bit floats, so that fractions and negative numbers reach the file and
    // labels are recognised even when stored as floats.
    const voxels = new Uint8Array(Float32Array.from(values).buffer)
    const file = write(`${i}.nii`, volume({ shape: [values.length, 1, 1], datatype: 16, voxels }))
    // The values stand on both sides so that a failure shows which case it was.
    expect([values, await isMask(file)]).toEqual([values, { ok: true, data: expected }])
  }
  // Two frames are answered with a plain no, not with an error.
  const series = volume({ shape: [2, 2, 2, 2] })
  expect(await isMask(write('series.nii', series))).toEqual({ ok: true, data: false })
})
