/*
 * Tests the dashboard against a fake back end: where its buttons and its search lead, how several
 * chosen files are opened, and whether it stays accessible when R is gone. One interface is
 * started for all the tests, and each opens and closes its own page in it, so answers given to the
 * fake in one page are set up again where another needs them.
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
 * Decoded, so that addresses can be compared in readable form.
 */
const hash = (page: Page) => page.evaluate<string>('decodeURIComponent(location.hash)')

test('whatever leads elsewhere does so by keyboard', async () => {
  const page = await ui.open('#/painel')
  // The answer is replaced while the page is already open, so it takes the retry button to ask
  // again and bring up the dataset used below.
  await page.evaluate(`fake.answer({ neuroSearch: () => ({ ok: true, data: { pageInfo: {}, nodes: [
    { id: 'ds004215', latestSnapshot: { tag: '1.0.3', size: 5, description: { Name: 'Sono' }, summary: null } },
  ] } }) })`)
  await page.getByRole('button', { name: 'Tentar novamente' }).click()

  const ways = [
    ['ds004215 · v1.0.3', '#/dataset?id=ds004215'],
    ['Ver todos os modelos', '#/modelos'],
    ['Outros modelos sem família', '#/modelos?familia=outros'],
    ['Alterar', '#/configuracoes'],
    ['Explorar todos os conjuntos', '#/explorar'],
    ['Ver todas as execuções', '#/resultados'],
    ['Lesões, sub-03', '#/resultados?job=6b3e7c50'],
    ['Ver todos os downloads', '#/historico?aba=downloads'],
    ['sub-12_T1w.nii.gz', '#/dataset?id=ds004215'],
    ['Biblioteca: todas', '#/biblioteca'],
    ['Comparação entre grupos', '#/laboratorio?script=comparacao-grupos'],
  ] as const
  // Each round returns to the dashboard, as the next button exists only there. The name is passed
  // to expect as its message, so that a failure tells which button went wrong.
  for (const [name, address] of ways) {
    await page.locator('.dashboard').getByRole('button', { name }).press('Enter')
    expect(await hash(page), name).toBe(address)
    await page.evaluate(`location.hash = '#/painel'`)
  }

  await page.getByRole('combobox', { name: 'Modalidade' }).selectOption('eeg')
  // The spaces around the word must not reach the address.
  await page.getByRole('textbox', { name: 'Buscar no OpenNeuro' }).fill(' sono ')
  await page.keyboard.press('Enter')
  expect(await hash(page)).toBe('#/explorar?q=sono&modality=eeg')
  await page.close()
})

test('of three chosen files, the one that cannot be read is named, the others open, and one is read', async () => {
  const page = await ui.open('#/visualizador?path=/a/obs.notes')
  // What is unsaved keeps the Viewer alive behind the dashboard.
  await page.getByRole('textbox', { name: '/a/obs.notes' }).fill('duas lesões')
  // Changing only the hash keeps the page loaded, and with it the unsaved text.
  await page.evaluate(`location.hash = '#/painel'`)
  await page.evaluate(`fake.answer({
    fsPickFiles: () => ['/a/um.tsv', '/a/sumiu.tsv', '/a/dois.tsv'],
    fsStat: (path) => path.includes('sumiu')
      ? { ok: false, error: 'O arquivo não existe mais.' }
      : { ok: true, data: { path, name: path.slice(3), ext: 'tsv', kind: 'table' } },
  })`)
  await page.getByRole('button', { name: 'Abrir arquivos' }).click()
  await page.getByText('sumiu.tsv não foi aberto').waitFor()
  await page.getByText('2 arquivos abertos').first().waitFor()
  await page.getByRole('tab', { name: 'dois.tsv', selected: true }).waitFor()
  // Hidden panels are included because the one with the unsaved notes is not in front.
  const panels = page.getByRole('tabpanel', { includeHidden: true })
  // Three tabs' worth of files are open, but um.tsv has no panel: only the unsaved file and the
  // selected one do. Each panel is identified by the title of the tab that labels it, which holds
  // the full path.
  expect(
    await panels.evaluateAll((all) => all.map((panel) => panel.ariaLabelledByElements![0]!.title)),
  ).toEqual(['/a/obs.notes', '/a/dois.tsv'])
  await page.close()
})

test('no serious accessibility fault, with work and without R', async () => {
  const page = await ui.open('#/painel', { width: 1100, height: 700 })
  await page.getByRole('heading', { name: 'Últimas execuções' }).waitFor()
  // Sent as an event to a page already drawn, so the notice has to appear without a reload.
  await page.evaluate(`fake.emit('rStatusChanged', { available: false, libPaths: [], source: 'none' })`)
  await page.getByText('Instale o R para rodar análises').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})
