import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../../host/fake'
import type { JobRecord } from '../../../shared/jobs'
import { useHost } from '../../app'
import { saveJob } from '../../jobs'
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

beforeEach(() => {
  useHost(createFakeHost())
  batches = []
  reason = 'Sem versão.'
  const missing = new Set(['car', 'boot', 'lme4', 'knitr', 'MASS', 'torch', 'hdf5r'])
  vi.mocked(missingFor).mockImplementation(async (names) => {
    expect(names).toEqual(expect.arrayContaining([...missing]))
    return { ok: true, data: names.filter((name) => missing.has(name)) }
  })
  vi.mocked(installPackages).mockImplementation(async (names) => {
    const jobId = String(batches.push(names))
    const isWhole = !names.some((name) => unavailable.includes(name))
    if (isWhole) for (const name of names) missing.delete(name)
    saveJob({ id: jobId, state: isWhole ? 'succeeded' : 'failed', error: reason } as JobRecord)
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
