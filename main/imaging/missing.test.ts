/*
 * Checks that the readers, and the mask writer when its source is missing, answer with a failure
 * in English instead of throwing or passing on the system's error code.
 */
import { expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { updateSettings, useHost } from '../app'
import { readDicomFrame, readNifti, readRaster, readSurface, scanDicom, tractInfo, writeMask } from '.'

const writeBeside = (sourcePath: string) =>
  writeMask({ sourcePath, destPath: '/tmp/mask.nii', dims: [1, 1, 1], data: new Uint8Array(1) })

test.each([
  { reader: readNifti, file: 'a.nii' },
  { reader: writeBeside, file: 'a.nii' },
  { reader: scanDicom, file: 'a.dcm' },
  { reader: (path: string) => readDicomFrame(path, 0), file: 'a.dcm' },
  { reader: readRaster, file: 'a.png' },
  { reader: readSurface, file: 'lh.white' },
  { reader: tractInfo, file: 'a.trk' },
])('$file is gone: said in the language in use, not in the words of the system', async ({ reader, file }) => {
  useHost(createFakeHost())
  updateSettings({ language: 'en' })
  const answer = await reader(`/gone/${file}`)
  expect(answer).toMatchObject({ ok: false, error: expect.stringMatching(/not found|could not/i) })
  // A message could hold the translated words and the system's together, so the match above would
  // not be enough.
  expect(answer).not.toMatchObject({ error: expect.stringMatching(/ENOENT/) })
})
