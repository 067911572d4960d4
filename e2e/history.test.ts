/*
 * Checks the history screen against the made-up back end, in one browser shared by the tests, with
 * a new page for each. The first test holds a repeated run open while the screen is left and
 * entered again, the second feeds it a damaged search log, and the last looks at its three tabs
 * for accessibility faults. Moving between screens by the address's hash keeps the page loaded,
 * and with it the state being tested.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
// The browser is missing if its start failed; the question mark keeps that first error from being
// followed by a second one.
afterAll(() => ui?.close())

test('what came of a second run waits for whoever comes back, and is asked for once', async () => {
  const page = await ui.open('#/historico?aba=execucoes')
  // The answer is a promise that stays open until end() is called. Putting end on globalThis lets
  // a later evaluate reach it.
  await page.evaluate(`fake.answer({
    provRerun: () => new Promise((answer) => {
      globalThis.end = () => answer({ ok: true, data: {
        veredito: 'diferente', diferencas: ['A medida mudou.'], tolerancia: '', jobIdReexecucao: 'nova',
      } })
    }),
  })`)
  const run = page.getByRole('row', { name: 'Lesões, sub-03' })
  const repeat = run.getByRole('button', { name: 'Repetir' })
  await repeat.click()
  await page.getByRole('button', { name: 'Repetir e comparar' }).click()
  await page.getByText('Rodando de novo').waitFor()

  await page.evaluate(`location.hash = '#/biblioteca'`)
  await page.getByRole('heading', { name: 'Biblioteca' }).waitFor()
  await page.evaluate(`location.hash = '#/historico?aba=execucoes'`)
  await page.getByText('Rodando de novo').waitFor()
  // Without force Playwright would wait for the button to become enabled. The forced click has to
  // be without effect: no dialog asks for a second run.
  await repeat.click({ force: true })
  expect(await page.getByRole('dialog').count()).toBe(0)

  await page.evaluate(`location.hash = '#/biblioteca'`)
  await page.getByRole('heading', { name: 'Biblioteca' }).waitFor()
  // The answer arrives while another screen is shown, so the history must find it on coming back.
  await page.evaluate('end()')
  await page.evaluate(`location.hash = '#/historico?aba=execucoes'`)
  await page.getByText('A medida mudou.').waitFor()
  // Each recorded request begins with its name; coming back to the screen must not have sent this
  // one again.
  expect(await page.evaluate(`fake.requests.filter(([sent]) => sent === 'provRerun').length`)).toBe(1)
  await page.getByRole('button', { name: 'Abrir a nova execução' }).click()
  expect(await page.evaluate('location.hash')).toBe('#/resultados?job=nova')
  await page.close()
})

test('searches are read as far as they can be, and made again', async () => {
  const page = await ui.open('#/biblioteca')
  // Of five entries three can be shown: null and the one with blank words and no modality drop
  // out. A count that isn't a number becomes a dash, and ' sono ' loses its blanks.
  const log = [
    { q: 'sem hora', count: 'x' },
    null,
    { q: ' ', modality: '' },
    { q: ' sono ', modality: 'eeg', count: 64, at: '2026-01-01T10:00:00Z' },
    { q: '', modality: 'nirs', count: null, at: '2026-01-02T10:00:00Z' },
  ]
  await page.evaluate(`sessionStorage.setItem('lumacrest.searchLog', '${JSON.stringify(log)}')`)
  await page.evaluate(`location.hash = '#/historico'`)
  const rows = page.locator('tbody tr')
  await rows.first().waitFor()
  const shown = await rows.evaluateAll((all) =>
    all.map((row) => [0, 1, 2].map((cell) => row.children[cell]!.textContent)),
  )
  // The newest comes first, 2 January before 1 January, and the entry without a time goes last.
  expect(shown).toEqual([
    ['sem palavras', 'nirs', '—'],
    ['sono', 'eeg', '64'],
    ['sem hora', 'todas', '—'],
  ])
  // Index 1 is the 'sono' row; its button has to lead to the search with the trimmed words and the
  // modality.
  await rows.nth(1).getByRole('button').click()
  expect(await page.evaluate('location.hash')).toBe('#/explorar?q=sono&modality=eeg')
  await page.close()
})

test.each(['buscas', 'downloads', 'execucoes'])('%s: no serious accessibility fault', async (tab) => {
  const page = await ui.open(`#/historico?aba=${tab}`, { width: 1100, height: 700 })
  await page.getByRole('heading', { name: 'Histórico' }).waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})
