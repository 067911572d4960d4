import { afterEach, expect, test, vi } from 'vitest'
import type { Plane } from '../kit'
import { sampleView } from '../planes/dev/sampleView'
import { geometryOf, type VolumeView } from '../planes/view'
import { brushOutline } from './brush'
import { criarMascaraVazia } from './files'
import { editorOf, SEGMENTATION_TAB, setParameters } from './state'

afterEach(() => vi.unstubAllGlobals())

/** Where a plane shows the brush, and how large, in its display units; null where it shows none. */
function ringOn(view: VolumeView, plane: Plane): number[] | null {
  let ring: number[] | null = null
  const context = {
    beginPath() {},
    stroke() {},
    arc(...[x, y, radius]: number[]) {
      ring = [x!, y!, radius!]
    },
  } as unknown as CanvasRenderingContext2D
  const geom = geometryOf(view, plane, view.getState().position)
  brushOutline({ view, plane, repaint() {} }).paint(context, { geom, screenPixel: 1 })
  return ring
}

test('the brush is as large on each plane as what it paints there', () => {
  vi.stubGlobal('document', {})
  vi.stubGlobal('getComputedStyle', () => ({ getPropertyValue: () => '#fff' }))
  const view = sampleView({ dims: [40, 40, 10], pixDims: [0.5, 1, 4] })
  view.setState({ tab: SEGMENTATION_TAB, position: [20, 17, 5] })
  criarMascaraVazia(view)
  editorOf(view).setState({ ferramenta: 'pincel' })
  setParameters(view, { raioMm: 5 })
  expect(ringOn(view, 'axial')).toBeNull()

  // The voxel 22, 20, 5: half a millimetre is a display unit of the axial plane.
  view.setState({ hover: { plane: 'axial', column: 22, row: 19 } })
  expect(ringOn(view, 'axial')).toEqual([2.5, -1, 10])
  expect(ringOn(view, 'coronal')).toBeNull()
  // A ball is cut 3 mm from its middle by the coronal plane, and 1 mm by the sagittal one.
  setParameters(view, { esfera3D: true })
  expect(ringOn(view, 'coronal')).toEqual([2.5, -4, 8])
  expect(ringOn(view, 'sagittal')![2]).toBeCloseTo(Math.sqrt(24))
  view.setState({ position: [20, 14, 5] })
  expect(ringOn(view, 'coronal')).toBeNull()
  editorOf(view).setState({ ferramenta: 'limiar' })
  expect(ringOn(view, 'axial')).toBeNull()
})
