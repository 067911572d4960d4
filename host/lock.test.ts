import { once } from 'node:events'
import { linkSync, mkdirSync, mkdtempSync, readdirSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { takeLock } from './lock'

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const linkOutsideShares = (from: string, to: string) => {
    if (to.includes('network share')) throw Object.assign(new Error('No links here'), { code: 'EPERM' })
    fs.linkSync(from, to)
  }
  return { ...fs, linkSync: linkOutsideShares }
})

test('of many starts at once, after one was killed, exactly one goes on', async () => {
  const parent = mkdtempSync(join(tmpdir(), 'lock-'))
  const profile = join(parent, 'longer than the system lets a socket be '.repeat(3))
  mkdirSync(profile)
  // What a killed process leaves: a socket that nobody answers.
  const killed = createServer().listen(join(parent, 's'))
  await once(killed, 'listening')
  linkSync(join(parent, 's'), join(profile, 'lock-7'))
  killed.close()

  let told = 0
  const start = () => takeLock(profile, () => told++)
  const starts = await Promise.all(Array.from({ length: 10 }, start))
  expect(starts.filter(Boolean)).toHaveLength(1)
  expect(await start()).toBe(false)
  await expect.poll(() => told).toBeGreaterThan(0)
})

test('a start that meets one which is ending waits for its end, and goes on', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'lock-'))
  const ending = createServer((socket) => setTimeout(() => socket.destroy(), 100)).listen(
    join(profile, 'lock-3'),
  )
  await once(ending, 'listening')
  ending.once('connection', () => ending.close())
  expect(await takeLock(profile, () => {})).toBe(true)
})

test('a profile on a share that knows no links is locked all the same, and nothing is left in it', async () => {
  const parent = mkdtempSync(join(tmpdir(), 'lock-'))
  vi.stubEnv('XDG_RUNTIME_DIR', parent)
  const [profile, other] = ['network share', 'another network share'].map((name) => join(parent, name))
  for (const folder of [profile!, other!]) mkdirSync(folder)
  const start = (folder: string) => takeLock(folder, () => {})
  const starts = await Promise.all(Array.from({ length: 5 }, () => start(profile!)))
  expect(starts.filter(Boolean)).toHaveLength(1)
  expect(await start(other!)).toBe(true)
  expect(readdirSync(profile!)).toEqual([])
  vi.unstubAllEnvs()
})
