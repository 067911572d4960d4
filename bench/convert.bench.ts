/*
 * Makes a DICOM series with Python once at load, then times its conversion by convertFile and by
 * dcm2niix. Paths are taken from the working directory, both for the host's folders and for the
 * example head, so it has to run from the root of the project. The series and what dcm2niix writes
 * share one temporary folder, removed after the last run.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createFakeHost } from '../host/fake'
import { useHost } from '../main/app'
import { convertFile } from '../main/convert'
import type { Benchmark } from './frame'

useHost(createFakeHost({ folders: { resources: process.cwd(), app: process.cwd() } }))

const folder = mkdtempSync(join(tmpdir(), 'convert-bench-'))
/**
 * Not created here: the script makes it with os.mkdir, which fails if it already exists.
 */
const series = join(folder, 'series')

/** The example head in 300 slices of 512 × 512, with fresh noise. */
const MAKE = `
import os, nibabel, numpy as np, pydicom
from pydicom.data import get_testdata_file
from scipy.ndimage import zoom
head = np.asarray(nibabel.load("examples/cabeca-t1.nii.gz").dataobj, np.float32)
head = zoom(head, [512 / head.shape[0], 512 / head.shape[1], 300 / head.shape[2]], order=1)
head = np.clip(4 * (head + np.random.default_rng(1).normal(0, 3, head.shape)), 0, 4095).astype('<u2')
image = pydicom.dcmread(get_testdata_file("CT_small.dcm"))
image.Rows = image.Columns = 512
os.mkdir("${series}")
for i in range(300):
    image.InstanceNumber, image.ImagePositionPatient = i + 1, [0, 0, i]
    image.SOPInstanceUID = image.file_meta.MediaStorageSOPInstanceUID = f"1.2.3.{i + 1}"
    image.PixelData = head[:, :, i].T.tobytes()
    image.save_as(f"${series}/{i}.dcm")
`
execFileSync('/usr/bin/python3', ['-c', MAKE])

async function convert(): Promise<void> {
  const result = await convertFile(join(series, '0.dcm'), { dicomComprimido: true, force: true })
  // A failed conversion ends the benchmark, so its short time can't pass for a fast one.
  if (!result.ok) throw new Error(result.error)
}

export default [
  {
    name: '300 DICOM images of 512 × 512 to NIfTI',
    ours: convert,
    beside: 'dcm2niix',
    // Each run writes the same name, x, so -w 1 is needed to overwrite the file of the run before.
    theirs: () => execFileSync('dcm2niix', ['-z', 'y', '-f', 'x', '-w', '1', '-o', folder, series]),
    runs: 3,
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
