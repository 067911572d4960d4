/*
 * Fills a folder with 5,000 copies of one DICOM file and times scanDicom over it beside
 * dicom-parser reading the same files one by one. Both benchmarks use the same folder, so it is
 * removed only after the second.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import dicomParser from 'dicom-parser'
import { scanDicom } from '../main/imaging'
import { type Benchmark, longestWaitDuring } from './frame'

const FILES = 5000
const SAMPLE = '/usr/lib/python3/dist-packages/pydicom/data/test_files/CT_small.dcm'

const folder = mkdtempSync(join(tmpdir(), 'dicom-bench-'))
const sample = readFileSync(SAMPLE)
for (let i = 0; i < FILES; i++) writeFileSync(join(folder, `IM${i}.dcm`), sample)

let scans = 0

async function scan(): Promise<void> {
  utimesSync(join(folder, 'IM0.dcm'), 1, ++scans) // else the second time it would come from memory
  const scanned = await scanDicom(folder)
  // The copies have the same identifiers, so all of them are expected as instances of the first
  // series; a file that was skipped would make the run look faster.
  if (!scanned.ok || scanned.data[0]!.instances.length !== FILES) throw new Error('Files are missing')
}

function readHeaders(): void {
  for (const name of readdirSync(folder)) {
    // Parsing stops at the pixel data, but the whole file is still read from disk.
    dicomParser.parseDicom(readFileSync(join(folder, name)), { untilTag: 'x7fe00010' })
  }
}

export default [
  {
    name: '5,000 DICOM files scanned',
    ours: scan,
    beside: 'dicom-parser, headers only',
    theirs: readHeaders,
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(scan),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
