/*
 * Runs real installations with R against a local server that plays CRAN and offers packages made
 * up for each case. The first test is one long sequence: it fills the library, damages it by hand
 * the way a killed installation would, then has a failing and a working update repair and renew
 * it. The second test shows that bad or absent names are refused before any job exists.
 */
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { type StandIn, startStandIn } from '../../../e2e/stand-in'
import { type MadeUpPackage, publishCran } from '../../../e2e/stand-in/cran'
import { createFakeHost } from '../../../host/fake'
import { dataOf, paths, useHost } from '../../app'
import { getJob } from '../../jobs'
import { checkPackages, installPackages, missingFor } from '.'

let standIn: StandIn
/**
 * C that cannot compile, so a package carrying it fails during its installation and not before.
 */
const BROKEN = 'int main( {'

/**
 * Publishes the packages, starts a job and waits until it has a finishedAt. The second call comes
 * right after the first, while the job still runs, and so must be refused. Only three fields are
 * returned, so a caller can compare the whole outcome.
 */
async function installed(names: string[], packages: MadeUpPackage[]) {
  publishCran(standIn, packages)
  const { jobId } = dataOf(await installPackages(names))
  expect(await installPackages(names)).toMatchObject({ ok: false, code: 'r-ocupado' })
  await expect.poll(() => getJob(jobId)?.finishedAt).toBeTruthy()
  const { state, label, error } = getJob(jobId)!
  return { state, label, error }
}

/**
 * Versions come in the order of checkPackages, not of the arguments: asking for signal, cluster
 * and edfReader gives 99.0, 1.0 and null, which are those of cluster, signal and edfReader.
 */
const versionsOf = async (...names: string[]) =>
  dataOf(await checkPackages()).flatMap(({ name, version }) => (names.includes(name) ? [version] : []))

afterAll(() => standIn.close())

test('packages are installed into the own library, and those that could not be are named', async () => {
  useHost(createFakeHost())
  standIn = await startStandIn()
  vi.stubEnv('LUMACREST_STAND_IN', standIn.address)
  const [before] = await versionsOf('cluster')
  expect(await missingFor(['signal', 'cluster', 'edfReader', 'signal'])).toEqual({
    ok: true,
    data: ['signal', 'edfReader'],
  })

  const first = await installed(
    ['signal', 'cluster', 'edfReader', 'eegkit'],
    [
      { name: 'signal', c: 'int one(void) { return 1; }' },
      { name: 'cluster', version: '99.0' },
      { name: 'edfReader', c: BROKEN },
      { name: 'eegkit', needsR: '99.0' },
    ],
  )
  // One failure fails the whole job, though signal and cluster were installed; the error names
  // only the two that were not.
  expect(first).toMatchObject({
    state: 'failed',
    label: 'Instalação de 4 pacotes R',
    error: expect.stringContaining('instalar: edfReader, eegkit.'),
  })
  expect(before).not.toBe('99.0')
  expect(await versionsOf('signal', 'cluster', 'edfReader')).toEqual(['99.0', '1.0', null])

  // Killed in the middle: the package is locked, and its former version lies in the lock.
  const library = paths.rUserLibDir()
  const lock = join(library, '00LOCK-signal')
  mkdirSync(lock)
  renameSync(join(library, 'signal'), join(lock, 'signal'))
  // The new one's folder was made first. It doesn't hide a package of the system's.
  mkdirSync(join(library, 'boot'))
  expect(await versionsOf('boot')).not.toEqual([null])
  // Version 2.0 does not compile, so the 1.0 found afterwards can only be the one that was moved
  // back out of the lock.
  const update = await installed(['signal'], [{ name: 'signal', version: '2.0', c: BROKEN }])
  expect(update).toMatchObject({ state: 'failed', error: expect.stringContaining('instalar: signal.') })
  expect(await versionsOf('signal')).toEqual(['1.0'])
  expect(existsSync(lock)).toBe(false)

  const again = await installed(['signal'], [{ name: 'signal', version: '2.0' }])
  expect(again).toEqual({ state: 'succeeded', label: 'Instalação do pacote R "signal"', error: undefined })
  expect(await versionsOf('signal')).toEqual(['2.0'])
})

test('what is no package name installs nothing', async () => {
  // Names are checked before duplicates are dropped, so the bad one is reported twice, and signal
  // is refused along with it.
  expect(await installPackages(['signal', 'a b', 'a b'])).toMatchObject({
    ok: false,
    code: 'invalid-name',
    error: expect.stringContaining('nome: a b, a b.'),
  })
  expect(await installPackages([])).toMatchObject({ ok: false, code: 'empty' })
})
