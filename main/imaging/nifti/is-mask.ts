/*
 * Decides whether a volume is a mask by going from cheap to dear: first the structure, which rules
 * out a series, then the samples of the single volume, in steps with pauses between them, until a
 * value can't be a label.
 */
import { type IpcResult, success } from '../../../shared/result'
import { envelope, pause } from '../../app'
import { normalizeInputPath } from './pair'
import { extractVolumeAsFloat32 } from './samples'
import { loadEntry } from './source'
import { readingFailed } from './source-texts'
import { readNiftiStructure } from './structure'

const MOST_LABELS = 255
const STEP = 1 << 20

/** Whether a volume holds labels. Of a series the header alone tells that it doesn't. */
export async function isMask(path: string): Promise<IpcResult<boolean>> {
  const structure = await readNiftiStructure(path)
  if (!structure.ok) return structure
  if (structure.data.timePoints > 1) return success(false)
  return envelope(async () => {
    const { header, geometry, imageBytes } = await loadEntry(normalizeInputPath(path))
    const samples = await extractVolumeAsFloat32(imageBytes, header, geometry, 0)
    // Shared by all steps, so that the limit counts the different labels of the whole volume.
    const labels = new Set<number>()
    for (let from = 0; from < samples.length; from += STEP) {
      if (!collectLabels(samples.subarray(from, from + STEP), labels)) return false
      await pause.ifDue()
    }
    return true
  }, readingFailed)
}

/** Answers false as soon as the values are no labels. */
function collectLabels(samples: Float32Array, labels: Set<number>): boolean {
  let last = 0
  for (let i = 0; i < samples.length; i++) {
    const value = samples[i]!
    if (value === last) continue
    // Written as a negation so that NaN, which fails every comparison, is refused too. Zero is
    // allowed but not counted as a label.
    if (!(value >= 0) || !Number.isInteger(value)) return false
    if (value > 0) labels.add(value)
    if (labels.size > MOST_LABELS) return false
    last = value
  }
  return true
}
