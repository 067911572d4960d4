/*
 * Starts the whole application and checks its beginning and end: once alone, and once with a
 * second start overlapping the first one's closing.
 */
import { existsSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openApp } from './app'

test('the window opens signed in, obeys its content policy, and leaves nothing behind', async () => {
  const app = await openApp()
  const violations: string[] = []
  app.page.on('console', (message) => {
    if (/content.security.policy/i.test(message.text())) violations.push(message.text())
  })
  // The listener was attached after the first load, so the page loads again for it to hear
  // violations from the start.
  await app.page.reload()
  expect(await app.page.title()).toContain('Trevalion Lumacrest')
  expect(await app.page.evaluate(() => lumacrest.auth.status())).toMatchObject({ state: 'signed-in' })
  expect(violations).toEqual([])
  await app.close()
  expect(existsSync(app.profile)).toBe(false)
})

test('whoever starts it again while it is closing gets a window that stays', async () => {
  // Both starts share this profile, which is what makes them meet.
  const environment = { LUMACREST_USER_DATA: mkdtempSync(join(tmpdir(), 'profile-')) }
  const first = await openApp({ environment })
  expect(await first.page.evaluate(() => lumacrest.r.session.start())).toMatchObject({ ok: true })
  // R at work holds up the end for seconds.
  await first.page.evaluate(() => void lumacrest.r.session.eval('while (TRUE) {}'))
  // Not awaited here: the second start has to fall into the closing.
  const closing = first.close()
  const second = await openApp({ environment })
  await closing
  expect(await second.page.evaluate(() => lumacrest.auth.status())).toMatchObject({ state: 'signed-in' })
  await second.close()
})
