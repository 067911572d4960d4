import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openApp } from './app'

test('the window opens signed in, obeys its content policy, and leaves nothing behind', async () => {
  const app = await openApp()
  const violations: string[] = []
  app.page.on('console', (message) => {
    if (/content.security.policy/i.test(message.text())) violations.push(message.text())
  })
  await app.page.reload()
  expect(await app.page.title()).toContain('Trevalion Lumacrest')
  expect(await app.page.evaluate(() => lumacrest.auth.status())).toMatchObject({ state: 'signed-in' })
  expect(violations).toEqual([])
  await app.close()
  expect(existsSync(app.profile)).toBe(false)
})
