/*
 * Drives the results, Library and Lab screens in a browser, with one interface started for all the
 * tests. The back end is played by `fake` inside the page: `fake.answer` sets the reply to a call
 * by its key, and `fake.requests` records what was asked. Each test opens a page of its own, sets
 * the replies, acts as a person would, and then checks both the screen and the number of requests.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/**
 * Counts the requests with this key since the page was opened. The first element of a recorded
 * request is its key.
 */
const sent = (page: Page, key: string) =>
  page.evaluate<number>(`fake.requests.filter(([sent]) => sent === '${key}').length`)

test('a run that stays after its removal is told so, and two clicks ask once', async () => {
  const page = await ui.open('#/resultados?job=6b3e7c50')
  await page.getByRole('heading', { name: 'Lesões, sub-03' }).waitFor()
  // Only the reply to jobDelete is set here. The list still holds the run, so the page has to say
  // that it was not removed.
  await page.evaluate('fake.answer({ jobDelete: () => null })')
  await page.getByRole('button', { name: 'Excluir', exact: true }).click()
  const confirm = page.getByRole('button', { name: 'Excluir execução' })
  await confirm.dblclick()
  await page.getByText('A execução não foi excluída').waitFor()
  expect(await sent(page, 'jobDelete')).toBe(1)

  // Once it is gone, the next one takes its place.
  await page.evaluate(`lumacrest.jobs.list().then((jobs) => {
    const others = jobs.filter(({ id }) => id !== '6b3e7c50')
    fake.answer({ jobList: () => others, jobGet: () => ({ ok: false, error: 'gone' }) })
  })`)
  // The question is still open after the failed attempt, so the same button serves for the second
  // one.
  await confirm.click()
  await page.getByText('Execução excluída').waitFor()
  await page.getByRole('heading', { name: 'Lesões, sub-07' }).waitFor()
  await page.close()
})

test('an installation is not offered to run again', async () => {
  const page = await ui.open('#/resultados?job=6b3e7c50')
  const again = page.getByRole('button', { name: 'Executar de novo' })
  // Seen once before the list changes; otherwise its absence later might only mean that the page
  // had not been drawn yet.
  await again.waitFor()
  await page.evaluate(`lumacrest.jobs.list().then((jobs) => {
    const installations = jobs.map((job) => ({ ...job, scriptId: 'python-env' }))
    fake.answer({ jobList: () => installations })
  })`)
  await page.getByRole('button', { name: 'Atualizar' }).click()
  await again.waitFor({ state: 'detached' })
  // The run itself must still be shown: it is the button that goes, not the whole page.
  expect(await page.getByRole('heading', { name: 'Lesões, sub-03' }).isVisible()).toBe(true)
  await page.close()
})

test('a card is copied once and the copy opens in the Lab', async () => {
  const page = await ui.open('#/biblioteca')
  await page.getByRole('textbox').fill('comparison')
  // The answer takes 100 ms, so the second Enter and the Escape come while the copy is still being
  // made. Neither may ask for another copy or keep the finished one from opening.
  await page.evaluate(`fake.answer({
    scriptDuplicate: ({ title }) => new Promise((answer) =>
      setTimeout(() => answer({ ok: true, data: { id: 'minha', title } }), 100)),
  })`)
  await page.locator('.tile', { hasText: 'Comparação entre grupos' }).click()
  await page.getByRole('button', { name: 'Duplicar para editar' }).click()
  // The spaces around the title are typed on purpose: the message further down shows it without
  // them.
  await page.getByRole('textbox', { name: 'Título da minha cópia' }).fill(' Minha ')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await page.getByText('“Minha” já é sua').waitFor()
  expect(await sent(page, 'scriptDuplicate')).toBe(1)
  expect(await page.evaluate('location.hash')).toBe('#/laboratorio?script=minha')
  await page.close()
})

test('the screens share one catalogue of models', async () => {
  const page = await ui.open('#/laboratorio')
  // Changing only the hash keeps the document loaded, so a list fetched for one screen can serve
  // the next. The Library comes twice to show that returning doesn't ask again either.
  for (const address of ['#/biblioteca', '#/configuracoes?aba=cache', '#/biblioteca']) {
    await page.evaluate(`location.hash = '${address}'`)
    await page.getByRole('heading', { name: /^Modelos (de IA|guardados)/ }).waitFor()
  }
  expect(await sent(page, 'modelsList')).toBe(1)
  await page.close()
})

test.each([
  ['a run', '#/resultados?job=7c4f6d49'],
  ['the Library and a sheet', '#/biblioteca?script=espectro-eeg'],
])('%s: no serious accessibility fault', async (_, address) => {
  const page = await ui.open(address, { width: 1100, height: 700 })
  await page.getByRole('heading', { level: 2 }).first().waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})
