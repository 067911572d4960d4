/*
 * Checks which published versions are offered as updates, how long the answer is remembered and
 * what is said when an index fails. Both indexes are played by one local server, while the
 * installed packages come from the real R and Python. The tests share the server and the host, and
 * the second needs the cache that the first has filled.
 */
import { resolve } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { type Reply, type StandIn, startStandIn } from '../../../e2e/stand-in'
import { publishPypi } from '../../../e2e/stand-in/pypi'
import { createFakeHost } from '../../../host/fake'
import type { PackageStatus } from '../../../shared/runtimes'
import { dataOf, useHost } from '../../app'
import { checkUpdates, listPackages } from '.'

const CRAN = 'https://cran.r-project.org/src/contrib/PACKAGES'
/**
 * MASS can run on the R in use. The newest boot cannot, which is said only on a continuation line
 * of its Depends field, so 998.0 is left; cluster has no other version and gets none.
 */
const INDEX = `Package: MASS
Version: 999.0-1
Depends: R (>= 3.0.0), grDevices

Package: boot
Version: 999.0
Depends: grDevices, graphics,
        R (>= 99.0)

Package: boot
Version: 998.0

Package: cluster
Version: 999.0
Depends: R (>= 99.0)
`

let standIn: StandIn
beforeAll(async () => {
  standIn = await startStandIn()
  vi.stubEnv('LUMACREST_STAND_IN', standIn.address)
  vi.stubEnv('TV_PYTHON', '/usr/bin/python3')
  useHost(createFakeHost({ folders: { resources: resolve('.') } }))
})
// The first test moves the clock; this puts it back even when that test fails.
afterEach(() => vi.useRealTimers())
afterAll(() => standIn.close())

const publish = (reply: Reply) => standIn.answer(CRAN, reply)
const latest = (packages: PackageStatus[], ...names: string[]) =>
  names.map((name) => {
    // Throws when a name isn't listed at all, which is not the same as a package without a known
    // version.
    const { latestVersion, updateAvailable } = packages.find((row) => row.name === name)!
    return [latestVersion, updateAvailable]
  })

test('the newest versions that this R and this Python can run are offered, and remembered for half a day', async () => {
  publish({ content: Buffer.from(INDEX) })
  publishPypi(standIn, {
    numpy: { '997.0': '>=3', '998.0': '>=3', '998.1rc1': '>=3', '999.0': '>=99' },
    scipy: { '999.0': '>=3.6' },
  })
  const { packages, unavailable } = dataOf(await checkUpdates())
  // RNifti is absent from the index. For numpy, 999.0 wants a Python that doesn't exist and
  // 998.1rc1 is a pre-release, so 998.0 wins.
  expect(latest(packages, 'MASS', 'boot', 'cluster', 'RNifti', 'numpy', 'scipy')).toEqual([
    ['999.0-1', true],
    ['998.0', true],
    [null, false],
    [null, false],
    ['998.0', true],
    ['999.0', true],
  ])
  expect(unavailable).toEqual([
    { ecosystem: 'python', reason: expect.stringMatching(/nibabel \(pacote desconhecido\).* e mais 9\.$/) },
  ])
  expect(packages.find(({ name }) => name === 'mne')?.requiredBy).toEqual([expect.stringContaining('MEG')])

  // The number of requests tells whether the second check used the cache.
  const asked = standIn.received.length
  const again = dataOf(await checkUpdates())
  expect(standIn.received).toHaveLength(asked)
  expect(again.unavailable).toEqual(unavailable)
  expect(latest(dataOf(await listPackages()), 'MASS')).toEqual([['999.0-1', true]])

  // Only Date is faked: the requests still need real timers. Twelve hours is just enough for the
  // cache to be stale.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 12 * 3_600_000 })
  await checkUpdates()
  expect(standIn.received.length).toBeGreaterThan(asked)
})

test('an index that fails says why, and what it said before stays', async () => {
  const whole = Buffer.from(INDEX)
  const cases: [reply: Reply, reason: RegExp][] = [
    [{ status: 404 }, /erro 404/],
    [{ content: Buffer.from('') }, /sem os pacotes/],
    [{ content: whole, endAfter: 30 }, /interrompida/],
  ]
  // Each check is forced, or the cache would answer and the broken reply would not be asked for.
  // MASS keeps the version learned in the first test.
  for (const [reply, reason] of cases) {
    publish(reply)
    const { packages, unavailable } = dataOf(await checkUpdates(true))
    expect(unavailable[0]).toEqual({ ecosystem: 'r', reason: expect.stringMatching(reason) })
    expect(latest(packages, 'MASS')).toEqual([['999.0-1', true]])
  }

  publish({ silent: true })
  // Every time limit has already run out when the request starts, so the silent server costs no
  // waiting.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => AbortSignal.abort())
  const { unavailable } = dataOf(await checkUpdates(true))
  expect(unavailable.map(({ reason }) => reason)).toEqual([
    expect.stringContaining('CRAN demorou demais'),
    expect.stringContaining('demorou demais'),
  ])
})
