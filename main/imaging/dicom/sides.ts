import type { DicomFrame } from '../../../shared/imaging'
import { orientationFromAffine } from '../nifti/geometry'
import { type DataSet, readItem } from './data-set'
import { splitMultiValue, tagNumberList, tagText } from './elements'

const ORIENTATION = 'x00200037'
const DETECTORS = 'x00540022'

/** DICOM speaks of head and feet. */
const SIDES: Record<string, string> = { R: 'R', L: 'L', A: 'A', P: 'P', H: 'S', F: 'I' }

/** Toward which sides of the body a frame's picture leads; undefined when the file doesn't say. */
export async function sidesOf(dataSet: DataSet, frameIndex: number): Promise<DicomFrame['sides']> {
  const directions = tagNumberList(dataSet, ORIENTATION)
  if (directions.length !== 6 && holdsForFrame(dataSet, frameIndex)) {
    const detector = await readItem(dataSet, DETECTORS, 0)
    if (detector) directions.splice(0, Infinity, ...tagNumberList(detector, ORIENTATION))
  }
  if (directions.length === 6 && directions.some((part) => part !== 0)) return sidesAlong(directions)
  const [right, bottom] = splitMultiValue(tagText(dataSet, 'x00200020')).map((side) =>
    /^[RLAPHF]{1,3}$/.test(side) ? SIDES[side[0]!] : undefined,
  )
  return right && bottom ? { right, bottom } : undefined
}

/** A gamma camera tells how its first picture lies. Only those that were computed all lie alike. */
function holdsForFrame(dataSet: DataSet, frameIndex: number): boolean {
  return frameIndex === 0 || tagText(dataSet, 'x00080008').includes('RECON')
}

/** The directions lead to the left, the back and the top. */
function sidesAlong([rx, ry, rz, cx, cy, cz]: number[]): DicomFrame['sides'] {
  const [right, bottom] = orientationFromAffine([
    [-rx!, -cx!, 0, 0],
    [-ry!, -cy!, 0, 0],
    [rz!, cz!, 0, 0],
    [0, 0, 0, 1],
  ])
  return { right, bottom }
}
