import { once } from 'node:events'
import { linkSync, mkdirSync, mkdtempSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { takeLock } from './lock'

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
