/*
 * Tests the settings on two sides. Appearance and the workspace folder are tried in the real
 * application, whose stored settings and folders on disk can be inspected. Refusals, late answers
 * and missing drives are set up in the interface alone, where `fake` answers for the back end.
 * Tests of the application share one instance and run in order, so the second finds the language
 * the first has chosen; the others open pages of their own.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type App, openApp } from './app'
import { type Interface, startInterface } from './interface'

/**
 * Made while the module loads, because the application gets the path in its environment when it
 * starts, as the folder to be chosen.
 */
const newWorkspace = mkdtempSync(join(tmpdir(), 'lumacrest-workspace-'))
let app: App
let ui: Interface
beforeAll(async () => {
  ;[app, ui] = await Promise.all([
    openApp({ environment: { LUMACREST_CHOOSE: newWorkspace } }),
    startInterface(),
  ])
})
// The folder is deleted only after the application has closed, since by then it may be the
// workspace in use.
afterAll(async () => {
  await Promise.all([app?.close(), ui?.close()])
  rmSync(newWorkspace, { recursive: true })
})

/**
 * Asks the application for its settings instead of reading the controls, so a choice that is shown
 * but not stored is noticed.
 */
const settingsOf = ({ page }: App) => page.evaluate(() => lumacrest.settings.get())

test('each choice of appearance is kept at once, and the language changes page and menu', async () => {
  const { page } = app
  await page.evaluate("location.hash = '#/configuracoes?aba=aparencia'")
  const selects = page.locator('.settings select')
  const choices = ['es', '20', '8', 'jet', 'completo']
  // Counting doesn't wait for elements, so it is repeated until the tab is drawn. The choices
  // stand in the order of the lists on it.
  await expect.poll(() => selects.count()).toBe(choices.length)
  // Lists are taken by position, because the first choice changes the language and with it the
  // labels.
  for (const [i, choice] of choices.entries()) await selects.nth(i).selectOption(choice)
  // By keyboard, and without waiting for the one before.
  for (const box of await page.getByRole('checkbox').all()) await box.press('Space')

  // The changes were made in quick succession, and all must be there in the end: none may be
  // overwritten by another that began from older settings.
  await expect
    .poll(() => settingsOf(app))
    .toMatchObject({
      language: 'es',
      assistantContextLevel: 'completo',
      editor: { fontSize: 20, tabSize: 8, wordWrap: false, minimap: true },
      viewer: { defaultColormap: 'jet', interpolate: false, showCrosshair: false, syncSlices: false },
      syncHistoryWithPortal: false,
    })
  await page.getByRole('heading', { name: 'Configuración' }).waitFor()
  await page.locator('.menubar').getByText('Archivo').waitFor()
})

test('another workspace folder is taken into use, and the files stay in the old one', async () => {
  const { page, profile } = app
  const file = join(profile, 'workspace', 'notas.txt')
  writeFileSync(file, 'x')
  await page.evaluate("location.hash = '#/configuracoes?aba=pastas'")
  const inUse = page.locator('.settings .code-box').first()
  await expect.poll(() => inUse.innerText()).toBe(join(profile, 'workspace'))
  // Found by position and not by name, since the test before has left the application in Spanish.
  await page.locator('.settings .actions button').first().click()
  await expect.poll(() => inUse.innerText()).toBe(newWorkspace)
  expect([existsSync(join(newWorkspace, 'downloads')), existsSync(file)]).toEqual([true, true])
})

test('what the back end refuses is told, and what was before still holds', async () => {
  const page = await ui.open('#/configuracoes?aba=pastas')
  // A refusal comes without an error: the back end returns the settings as they were, and the page
  // has to notice that its change is not among them.
  await page.evaluate(`lumacrest.settings.get().then((settings) => {
    fake.answer({ settingsUpdate: () => settings })
  })`)
  await page.getByRole('button', { name: 'Alterar' }).click()
  await page.getByRole('alert').getByText('A pasta não foi aceita').waitFor()
  await page.getByText('/home/helena/Documentos/Trevalion Lumacrest').waitFor()

  await page.getByRole('tab', { name: 'Conta' }).click()
  // The first address has no scheme and is turned down by the page itself. The second is well
  // formed, is sent, and comes back unchanged from the back end.
  for (const [typed, told] of [
    ['portal.exemplo.org', 'Isto não é um endereço da web'],
    ['https://outro.exemplo.org/', 'O endereço não foi salvo'],
  ] as const) {
    await page.getByRole('textbox', { name: 'Endereço do portal' }).fill(typed)
    await page.getByRole('button', { name: 'Salvar' }).click()
    await page.locator('.field .error').getByText(told).waitFor()
  }
  const sent = await page.evaluate("fake.requests.filter(([key]) => key === 'settingsUpdate')")
  // Only one address was sent, and without its final slash.
  expect(sent).toEqual([
    ['settingsUpdate', { workspacePath: '/dados/estudo-memoria' }],
    ['settingsUpdate', { portalUrl: 'https://outro.exemplo.org' }],
  ])
  await page.close()
})

test('a model leaves the list only when it was removed', async () => {
  const page = await ui.open('#/configuracoes?aba=cache')
  // The first call refuses and, before returning, sets the replies for the next: the second
  // removal succeeds, and the status then lists the model as absent.
  await page.evaluate(`fake.answer({
    modelsRemove(id) {
      fake.answer({ modelsRemove: () => ({ ok: true, data: null }), modelsStatus: () => ({ ok: true, data: [{ id, state: 'ausente' }] }) })
      return { ok: false, error: 'Congelado em Memória.' }
    },
  })`)
  const row = page.getByRole('row', { name: 'WMH-SynthSeg' })
  await row.getByRole('button', { name: 'Remover' }).click()
  const confirm = page.getByRole('dialog').getByRole('button', { name: 'Remover' })
  await confirm.click()
  await page.getByRole('alert').getByText('Congelado em Memória.').waitFor()
  // The dialog stays open after the refusal, so the removal can be tried again from it.
  await confirm.click()
  await page.getByText('Modelo removido').waitFor()
  expect(await page.locator('.settings tbody').first().innerText()).not.toContain('WMH-SynthSeg')
  await page.close()
})

test('news of a model outlives an answer that was on its way before', async () => {
  const page = await ui.open('#/explorar')
  // The event says ready, 9 of 9 bytes, before the older answer arrives with 8 of 9 still
  // downloading. Were the answer to win, the row would go back to the download and not offer
  // removal.
  await page.evaluate(`fake.answer({
    async modelsStatus() {
      const before = { id: 'sleepfm-stager', state: 'baixando', bytesTotal: 9, bytesProntos: 8 }
      fake.emit('modelProgress', { ...before, state: 'pronto', bytesProntos: 9 })
      return { ok: true, data: [before] }
    },
  })
  location.hash = '#/configuracoes?aba=cache'`)
  await page
    .getByRole('row', { name: 'Estadiamento do sono' })
    .getByRole('button', { name: 'Remover' })
    .waitFor()
  await page.close()
})

test('every tab is reached by keyboard and has no serious accessibility fault', async () => {
  const page = await ui.open('#/configuracoes?aba=cache&acao=verificar-r', { width: 1100, height: 700 })
  // Another part of the application asked for a new detection of R, on a tab of its own choice.
  const detections = "fake.requests.filter(([key, force]) => key === 'rDetect' && force).length"
  await expect.poll(() => page.evaluate(detections)).toBe(1)
  await page.getByRole('tab', { selected: true }).focus()
  // The list begins after the open tab: from `cache`, the last, the arrow wraps round to `pastas`,
  // and nine presses lead back to the start.
  for (const tab of ['pastas', 'rigor', 'aparencia', 'sobre', 'conta', 'r', 'python', 'pacotes', 'cache']) {
    await page.keyboard.press('ArrowRight')
    await expect.poll(() => new URL(page.url()).hash).toBe(`#/configuracoes?aba=${tab}`)
    expect(await seriousFaults(page), tab).toEqual([])
  }
  await page.close()
})

test('a workspace folder that is gone is told, until its drive is back', async () => {
  const page = await ui.open('#/configuracoes?aba=pastas')
  // The back end accepts the new folder but can't find it on disk, which is what makes the dialog
  // appear.
  await page.evaluate(`fake.answer({
    fsStat: () => ({ ok: false, error: 'ENOENT', code: 'EREAD' }),
    settingsUpdate: (patch) => lumacrest.settings.get().then((settings) => ({ ...settings, ...patch })),
    settingsChooseFolder: () => '/mnt/outra',
  })`)
  await page.getByRole('button', { name: 'Alterar' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('/mnt/outra').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  // From here on the folder is found, yet the dialog goes only once the search is repeated.
  await page.evaluate(`fake.answer({ fsStat: (path) => ({ ok: true, data: { path } }) })`)
  await dialog.getByRole('button', { name: 'Procurar de novo' }).click()
  await dialog.waitFor({ state: 'detached' })
  await page.close()
})
