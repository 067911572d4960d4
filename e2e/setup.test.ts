/*
 * Walks through the setup screen that meets a person at the first start, with the stage of the
 * work chosen by the `setup` parameter of the address. The tests look at where the buttons lead
 * and at which requests to run or cancel reach `fake`, so work started twice or stopped by
 * accident is noticed.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

const goOn = (page: Page) => page.getByRole('button', { name: 'Continue anyway' })
const asked = (page: Page, key: string) =>
  page.evaluate<unknown[]>(`fake.requests.filter(([key]) => key === "${key}")`)

test.each(['silent', 'checking', 'installing', 'cancelled', 'no-rights'])(
  'the first start lets everyone through: %s',
  async (stage) => {
    const page = await ui.open(`?signedOut&idioma=en&setup=${stage}`)
    await goOn(page).click()
    await page.locator('.login').waitFor()
    // Going on is not stopping: the work may continue behind the login screen.
    expect(await asked(page, 'setupCancel')).toEqual([])
    await page.close()
  },
)

test('it begins by itself, once, and can be stopped and taken up again', async () => {
  const page = await ui.open('?signedOut&idioma=en&setup')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByText('Still missing: R packages').waitFor()
  // Nobody has pressed Install yet, so this one request came from the screen itself.
  expect(await asked(page, 'setupRun')).toEqual([['setupRun', null]])

  // The second click of a double click would stop what the first has begun.
  await page.getByRole('button', { name: 'Install', exact: true }).dblclick()
  await page.getByText('Installing: R packages').waitFor()
  // Both counts run from the opening of the page: one run began by itself and one by the double
  // click, and the single cancel is the click made before.
  expect((await asked(page, 'setupRun')).length).toBe(2)
  expect((await asked(page, 'setupCancel')).length).toBe(1)
  await page.close()
})

test('the settings lead back to it, and there nothing has to be left', async () => {
  const page = await ui.open('?idioma=en&setup=no-rights&seen#/configuracoes?aba=r')
  await page.getByRole('button', { name: 'Set up this computer' }).click()
  await page.getByText('sudo apt-get install -y r-base').waitFor()
  // Looked at only after the instructions are shown, as a count of zero would also hold on a page
  // not yet drawn.
  expect(await goOn(page).count()).toBe(0)
  await page.close()
})

test('whoever comes back to it goes on to the dashboard', async () => {
  const page = await ui.open('?idioma=en&setup=done&seen#/setup')
  await page.getByRole('button', { name: 'Start working' }).click()
  await page.waitForURL(/#\/painel/)
  await page.close()
})
