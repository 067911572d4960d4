import { mkdirSync, mkdtempSync, realpathSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { isPathInside } from './containment'
import { isSilent } from './mounts'
import { useHost } from './platform'
import { requireAnswers, useChosenPlaces } from './shares'

const nas = vi.hoisted(() => ({ folder: '', asked: [] as string[], answer: () => {} }))

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const mounts = () =>
    `32 2 254:0 / / rw - ext4 /dev/vda rw\n50 32 0:44 / ${nas.folder.replaceAll(' ', '\\040')} rw shared:1 - nfs4 nas:/data rw\n`
  const readFileSync = (path: string, ...rest: []) =>
    path === '/proc/self/mountinfo' ? mounts() : fs.readFileSync(path, ...rest)
  return { ...fs, readFileSync }
})
vi.mock('./children', () => ({
  startChild: (_program: string, _args: string[], { onStdoutLine }: { onStdoutLine(line: string): void }) => {
    nas.answer = () => onStdoutLine('')
    return { input: { write: (line: string) => nas.asked.push(line.trim()) }, end: new Promise(() => {}) }
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  useHost(createFakeHost())
})
afterEach(() => {
  vi.useRealTimers()
})

test.runIf(process.platform === 'linux')(
  'a share that hangs is asked once, and holds up nothing but what lies on it',
  async () => {
    const home = realpathSync(mkdtempSync(join(tmpdir(), 'home ')))
    nas.folder = join(home, 'nas')
    mkdirSync(nas.folder)
    symlinkSync('nas', join(home, 'study'))
    const refused = { code: 'no-answer', message: expect.stringContaining(nas.folder) }

    const four = ['a.nii', 'b.nii', 'c.nii'].map((name) => requireAnswers([join(nas.folder, name)]))
    four.push(requireAnswers([{ inputFiles: [join(home, 'study', 'd.nii')] }]))
    const answers = Promise.allSettled(four)
    await requireAnswers([join(home, 'own.nii'), new Uint8Array(8)])
    await vi.advanceTimersByTimeAsync(10_000)
    expect(await answers).toMatchObject(four.map(() => ({ status: 'rejected', reason: refused })))
    await expect(requireAnswers([nas.folder])).rejects.toMatchObject(refused)
    expect(nas.asked).toEqual([join(nas.folder, 'a.nii')])

    // What would ask it, and stop everything, says no instead.
    expect([join(home, 'study'), home].map(isSilent)).toEqual([true, false])
    expect(isPathInside(home, nas.folder)).toBe(false)

    nas.answer()
    expect(isPathInside(join(home, 'study', 'd.nii'), nas.folder)).toBe(true)
    const again = requireAnswers([nas.folder])
    nas.answer()
    await again
  },
)

test('a request on another disk waits a moment for the places that it may be compared with', async () => {
  useChosenPlaces(() => [join(nas.folder, 'project')])
  const other = requireAnswers(['/own.nii'])
  await vi.advanceTimersByTimeAsync(2_000)
  await other
  expect(isSilent(nas.folder)).toBe(true)
  useChosenPlaces(() => [])
})
