import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../../host/fake'
import type { JobRecord } from '../../../shared/jobs'
import { useHost } from '../../app'
import { JOB_CONSOLE_FILE, saveJob } from '../../jobs'
import { installPackages, missingFor } from '../packages'
import { rPackagesStep } from './r-packages-step'

vi.mock('../packages', async (original) => ({
  ...(await original<typeof import('../packages')>()),
  missingFor: vi.fn(),
  installPackages: vi.fn(),
}))

/** In the order of asking: what is needed comes first. */
let batches: string[][]
/** Neither there nor on CRAN. */
let unavailable: string[]
let reason: string
let jobDir: string

beforeEach(() => {
  useHost(createFakeHost())
  batches = []
  reason = 'Sem versão.'
  jobDir = mkdtempSync(join(tmpdir(), 'job-'))
  const missing = new Set(['car', 'boot', 'lme4', 'knitr', 'MASS', 'torch', 'hdf5r'])
  vi.mocked(missingFor).mockImplementation(async (names) => {
    expect(names).toEqual(expect.arrayContaining([...missing]))
    return { ok: true, data: names.filter((name) => missing.has(name)) }
  })
  vi.mocked(installPackages).mockImplementation(async (names) => {
    const jobId = String(batches.push(names))
    const isWhole = !names.some((name) => unavailable.includes(name))
    if (isWhole) for (const name of names) missing.delete(name)
    saveJob({ id: jobId, state: isWhole ? 'succeeded' : 'failed', error: reason, jobDir } as JobRecord)
    return { ok: true, data: { jobId } }
  })
})

const { signal } = new AbortController()

test('packages that few analyses use may stay out', async () => {
  unavailable = ['torch']
  const outcome = await rPackagesStep.install(signal)
  expect(batches).toEqual([['MASS', 'boot', 'car', 'knitr'], ['lme4'], ['hdf5r', 'torch']])
  expect(outcome).toEqual({ state: 'ok', detalhe: expect.stringMatching(/instalados\. .*: hdf5r, torch\./) })
})

test('the first needed ones that fail end the step with their reason', async () => {
  unavailable = ['car']
  await expect(rPackagesStep.install(signal)).rejects.toThrow('instalar MASS, boot, car, knitr: Sem versão.')
  expect(batches).toHaveLength(1)

  reason = 'Não foi possível instalar: car. Sem versão.'
  await expect(rPackagesStep.install(signal)).rejects.toMatchObject({ message: reason })
})

test('of a needed one that does not compile the step shows why, as there is no console to look into', async () => {
  unavailable = ['car']
  reason = 'Não foi possível instalar: car. O motivo está no console.'
  const console = `[stderr] make: *** [Makefile:9: car.ts] Error 1
* installing *source* package ‘car’ ...
code.c:1:10: fatal error: fftw3.h: No such file or directory
make[1]: *** [/usr/lib/R/etc/Makeconf:169: code.o] Error 1
[stderr] ERROR: compilation failed for package ‘car’
[stderr] ERROR: dependency ‘car’ is not available for package ‘boot’
[stderr] Warning message:
[stderr] In install.packages(pacotes) : ${'installation of one or more packages failed, '.repeat(10)}
[error] ${reason}
`
  writeFileSync(join(jobDir, JOB_CONSOLE_FILE), console)
  const message = `Não foi possível instalar: car.
* installing *source* package ‘car’ ...
code.c:1:10: fatal error: fftw3.h: No such file or directory
ERROR: compilation failed for package ‘car’`
  await expect(rPackagesStep.install(signal)).rejects.toMatchObject({ message })
})
