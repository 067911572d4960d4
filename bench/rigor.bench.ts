/*
 * Times two chores on 1 GB of data: packing a job's outputs, beside zip, and checking frozen
 * weights, beside sha256sum. While the module loads it sets up a fake host, a finished job with
 * four made-up maps, and a weights file joined from those maps and then frozen. The benchmarks
 * rely on that order and on the same job and model names.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createFakeHost } from '../host/fake'
import { dataOf, useHost } from '../main/app'
import { jobDirFor, saveJob } from '../main/jobs'
import { definicao, nomeDoArquivo } from '../main/models'
import { conferirCongelamento, congelarPeso, pastaDoModelo } from '../main/rigor/frozen'
import { montarPacote } from '../main/rigor/package'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'rigor-bench-'))
// Both application folders point into the temporary one, and this runs before the calls below that
// ask for paths.
useHost(createFakeHost({ folders: { userData: folder, documents: folder } }))

const ID = '5f1c5a0e-0000-4000-8000-000000000001'
const MODEL = 'synthstroke'
const FILES = 4
/**
 * A value takes four bytes, so MAKE draws 62,500,000 of them per file.
 */
const FILE_BYTES = 250_000_000

// Measurements as maps hold them, which shrink a little.
const MAKE = `
import numpy as np, sys
for i in range(${FILES}):
    np.random.default_rng(i).normal(0, 1, ${FILE_BYTES / 4}).astype('<f4').tofile(f'map-{i}.nii')
`
const jobDir = jobDirFor(ID)
const outputs = join(jobDir, 'out')
mkdirSync(outputs, { recursive: true })
execFileSync('python3', ['-c', MAKE], { cwd: outputs })
saveJob({
  id: ID,
  scriptId: 'mapas',
  scriptTitle: 'Mapas',
  label: 'Mapas',
  state: 'succeeded',
  startedAt: '2026-01-01T00:00:00.000Z',
  inputFiles: [],
  params: {},
  jobDir,
  artifacts: [],
  progress: 1,
})

const weights = join(pastaDoModelo(MODEL), nomeDoArquivo(definicao(MODEL)!.arquivos[0]!))
mkdirSync(pastaDoModelo(MODEL), { recursive: true })
// The shell receives the two paths as $0 and $1, so they need no escaping inside the script.
execFileSync('sh', ['-c', 'cat "$0"/*.nii > "$1"', outputs, weights])
dataOf(await congelarPeso('p', MODEL))

export default [
  {
    name: 'A package of 1 GB of outputs',
    async ours() {
      // Removing the package is part of the timed work, as removing the archive is on the other
      // side.
      rmSync(dataOf(await montarPacote('job', ID)).path)
    },
    beside: 'zip -6',
    theirs() {
      // The archive is written beside the folder being packed, so it can't end up in itself.
      execFileSync('zip', ['-6', '-q', '-r', '../out.zip', '.'], { cwd: outputs })
      rmSync(join(jobDir, 'out.zip'))
    },
    bytes: FILES * FILE_BYTES,
    runs: 1,
  },
  {
    name: '1 GB of frozen weights, checked',
    async ours() {
      if (!dataOf(await conferirCongelamento('p', MODEL)).ok) throw new Error('They differ')
    },
    beside: 'sha256sum',
    theirs: () => execFileSync('sha256sum', [weights]),
    bytes: FILES * FILE_BYTES,
    runs: 3,
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
