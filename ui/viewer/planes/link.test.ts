import { expect, test } from 'vitest'
import type { AppSettings } from '../../../shared/app'
import { useStore } from '../../shell'
import { moveTo } from './crosshair'
import { sampleView } from './dev/sampleView'
import { linkCrosshair, voxelAt } from './link'

const link = (syncSlices: boolean) =>
  useStore.setState({ settings: { viewer: { syncSlices } } as Partial<AppSettings> as AppSettings })

test('the cross-hairs of two volumes side by side stand at the same millimetres, if the person wants that', () => {
  link(true)
  const fine = sampleView({ dims: [40, 40, 40], origin: [-20, -20, -20] })
  const coarse = sampleView({
    dims: [8, 8, 8],
    pixDims: [4, 4, 4],
    orientation: ['L', 'A', 'S'],
    origin: [16, -16, -16],
  })
  moveTo(fine, [10, 20, 30])
  const stop = linkCrosshair(fine)
  linkCrosshair(coarse)
  // -10, 0, 10 mm
  expect(coarse.getState().position).toEqual([7, 4, 7])
  moveTo(coarse, [2, 3, 4])
  expect(fine.getState().position).toEqual([28, 16, 20])
  // Whoever moves a cross-hair finds it there, also between two voxels of the other volume.
  moveTo(fine, [29, 17, 21])
  expect(fine.getState().position).toEqual([29, 17, 21])

  link(false)
  moveTo(fine, [0, 0, 0])
  expect(coarse.getState().position).toEqual([2, 3, 4])
  link(true)
  stop()
  moveTo(coarse, [4, 4, 4])
  expect(fine.getState().position).toEqual([0, 0, 0])
})

test('a place in millimetres is found in a volume that lies askew', () => {
  // As nibabel finds it: 2.43, 45.28, 9.25.
  const voxel = voxelAt(
    [
      [-1.873, -0.44, -0.596, 40],
      [-0.337, 1.3, -1.41, -50],
      [-0.616, 0.61, 2.58, -30],
      [0, 0, 0, 1],
    ],
    [10, -5, 20],
  )
  expect(voxel).toEqual([2, 45, 9])
  const nowhere = [Number.NaN, Number.NaN, Number.NaN, Number.NaN] as const
  expect(voxelAt([[...nowhere], [...nowhere], [...nowhere], [0, 0, 0, 1]], [0, 0, 0])).toBeNull()
})
