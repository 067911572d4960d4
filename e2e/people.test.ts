/*
 * Checks that two people using one application don't see each other's work. A small server passes
 * requests on to the real portal and can be told to refuse the session, which makes a sign-out
 * happen from outside. The test has Ana paint a mask, ends her session, lets her go on, then signs
 * Rui in between and finally offers Ana her work back. The front server must listen before the
 * application starts, and learns the real portal's address afterwards.
 */
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { signUp } from '../portal/sign-up'
import { type App, openApp } from './app'

/** A portal in front of the application's own one, which can end every session. */
let portal = ''
/**
 * Read on each request, so a change takes effect from the next one on.
 */
let hasEnded = false
const front = createServer((incoming, answer) => {
  // Until the portal is known everything is refused. After that an ended session affects the two
  // session paths alone, so that signing in still gets through.
  if (!portal || (hasEnded && /\/auth\/(me|refresh)$/.test(incoming.url ?? '')))
    return answer.writeHead(401).end('{}')
  const address = new URL(incoming.url!, portal)
  // The host header has to name the real portal, as the incoming one names this server.
  const headers = { ...incoming.headers, host: address.host }
  const asked = request(address, { method: incoming.method, headers }, (found) => {
    answer.writeHead(found.statusCode!, found.headers)
    found.pipe(answer)
  })
  incoming.pipe(asked)
})

let app: App
beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the address can be read only after listening has
  // begun.
  await new Promise<void>((done) => front.listen(0, '127.0.0.1', done))
  const address = `http://127.0.0.1:${(front.address() as AddressInfo).port}`
  // Images open where no locale is set up, too.
  app = await openApp({ signedIn: false, environment: { LUMACREST_PORTAL_URL: address, LC_ALL: 'C' } })
  portal = app.portal.address
  await signUp(portal, 'rui@lab.example', 'outra senha de teste', 'Rui Prado')
})
afterAll(async () => {
  await app?.close()
  front.close()
})

const ANA = { email: 'ana@lab.example', password: 'uma senha de teste' }
const RUI = { email: 'rui@lab.example', password: 'outra senha de teste' }

test('whoever signs in after a session has ended finds nothing of the other one, whose work waits', async () => {
  const { page } = app
  const signIn = async (account: typeof ANA) => {
    // Must come before the login, or the new session would be refused like the old one.
    hasEnded = false
    const answer = await page.evaluate((asked) => lumacrest.auth.login(asked), {
      ...account,
      remember: false,
    })
    expect(answer).toMatchObject({ ok: true })
  }
  const endSession = async () => {
    hasEnded = true
    // Nothing tells the application that its session is over; asking for a refresh is what makes
    // it notice and show the sign-in.
    await page.evaluate(() => lumacrest.auth.refresh())
    await page.getByRole('button', { name: 'Sign in', exact: true }).waitFor()
  }
  const open = (path: string) =>
    page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(resolve(path))}'`)
  const tab = page.getByRole('tab', { name: 'cabeca-t1.nii.gz' })

  await signIn(ANA)
  await open('examples/cabeca-t1.nii.gz')
  await page.getByRole('tab', { name: 'Segmentation' }).click()
  await page.getByRole('button', { name: 'Create a mask', exact: true }).click()
  await page.getByRole('button', { name: 'New segment', exact: true }).click()
  await page.getByRole('button', { name: 'Brush', exact: true }).click()
  await page.getByRole('application', { name: /Axial/ }).click()
  const size = page.locator('.segment .size').first()
  // The size is read after the stroke has been counted, which shows by its unit; read earlier, it
  // could be the one from before.
  await expect.poll(() => size.innerText()).toMatch(/voxels|mL/)
  const painted = await size.innerText()

  // The same person goes on where they were.
  await endSession()
  await signIn(ANA)
  await expect.poll(() => size.innerText()).toBe(painted)

  // A second stroke elsewhere changes the mask again just before the session ends, so Ana leaves
  // with work in progress.
  await page.getByRole('application', { name: /Axial/ }).click({ position: { x: 120, y: 120 } })
  await endSession()
  await signIn(RUI)
  // Rui starts at the dashboard and not at the address where Ana left off.
  await expect.poll(() => page.evaluate('location.hash')).toBe('#/painel')
  await open('examples/cabeca-t2.nii.gz')
  // Waits for Rui's own tab first, because a count of 0 taken before the tabs are drawn would
  // prove nothing.
  await page.getByRole('tab', { name: 'cabeca-t2.nii.gz' }).waitFor()
  expect(await tab.count()).toBe(0)
  expect(await page.evaluate(() => lumacrest.drafts.list(['mask']))).toEqual({ ok: true, data: [] })

  await endSession()
  await signIn(ANA)
  // Her tab isn't expected to be still there: she opens the scan again and is offered the draft.
  await open('examples/cabeca-t1.nii.gz')
  await page.getByRole('button', { name: 'Recover', exact: true }).waitFor()
})
