/*
 * Drives the file viewer in a browser page whose back end is a fake: tests set its replies with
 * `fake.answer` and send its events with `fake.emit`. They share one interface, started before
 * them and closed after, and each opens a page of its own. Files are mostly opened by writing the
 * address, as openFile does. The tests then look at tabs, dialogs and the text in the notes, to
 * see that unsaved work is asked for, that it outlives another screen, and that a changed file is
 * read again.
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

async function openFile(page: Page, path: string, over = '') {
  // "over" is joined on after the encoding, so that "&overlay=…" stays a parameter of its own.
  // Both texts stand inside quotes in the script, so neither may hold an apostrophe.
  await page.evaluate(`location.hash = '#/visualizador?path=' + encodeURIComponent('${path}') + '${over}'`)
  // It isn't enough that the tab is there: until it is selected, a key press could still reach the
  // file before it.
  await page
    .getByRole('tab', { name: path.split('/').at(-1) })
    .and(page.locator('[aria-selected=true]'))
    .waitFor()
}

const tabs = (page: Page) => page.getByRole('tab').allTextContents()
const answer = (page: Page, name: string) =>
  page.locator('.dialog > footer').getByRole('button', { name, exact: true }).click()

test('unsaved work is asked for before it goes, and "cancel" leaves everything as it was', async () => {
  const page = await ui.open('#/visualizador')
  const notes = page.getByRole('textbox', { name: '/d/a.notes' })
  await openFile(page, '/d/a.notes')
  await notes.fill('três lesões')
  await openFile(page, '/d/b.notes')
  await page.getByRole('textbox', { name: '/d/b.notes' }).fill('keep')

  // Measurements go unasked, and so does a document whose panel has nothing to lose.
  await page.keyboard.press('Control+w')
  // No question is answered here: had one come up, b.notes would still be in the list and the poll
  // would run out.
  await expect.poll(() => tabs(page)).toEqual(['📁a.notes'])
  await openFile(page, '/d/c.zip')

  const endings: [what: string, end: () => Promise<void>][] = [
    ['the cross', () => page.getByRole('button', { name: 'Fechar a.notes' }).click()],
    ['the middle button', () => page.getByRole('tab', { name: 'a.notes' }).click({ button: 'middle' })],
    ['close all', () => page.getByRole('button', { name: 'Fechar todos' }).click()],
    [
      'signing out',
      async () => {
        await page.locator('.account').click()
        await page.getByRole('menuitem', { name: 'Sair' }).click()
      },
    ],
  ]
  // Each ending starts from what the one before it left, so "cancel" has to restore everything,
  // four times over.
  for (const [what, end] of endings) {
    await end()
    await page.getByText('As notas em /d/a.notes não foram salvas.').waitFor()
    await answer(page, 'Cancelar')
    // The tabs are read once, without a retry, so the dialog has to be gone first. c.zip must
    // still be there too: although it has nothing to lose, "close all" may not begin with it
    // before the answer.
    await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
    expect(await tabs(page), what).toEqual(['📁a.notes', '🗜c.zip'])
  }

  // Behind another screen, and behind the sign-in when the session ends by itself.
  await page.evaluate(`location.hash = '#/biblioteca'`)
  await notes.waitFor({ state: 'detached' })
  await page.evaluate(`fake.emit('authChanged', { state: 'signed-out' })`)
  await page.locator('.login').waitFor()
  // Asks the fake for its sign-in status and sends that round as the change, which brings the
  // session back.
  await page.evaluate(`lumacrest.auth.status().then((status) => fake.emit('authChanged', status))`)
  await page.evaluate(`location.hash = '#/visualizador'`)
  await page.getByRole('tab', { name: 'a.notes' }).click()
  expect(await notes.inputValue()).toBe('três lesões')

  await page.getByRole('button', { name: 'Fechar todos' }).click()
  await answer(page, 'Fechar')
  await page.getByRole('heading', { name: 'Nenhum arquivo aberto' }).waitFor()
  await page.close()
})

test('a volume is converted when it is asked for, and what lies over it comes along', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  await page.evaluate(
    `fake.answer({ imgConvert: () => ({ ok: false, error: 'O arquivo termina antes da hora.' }) })`,
  )
  // The back end writes the path in its own way.
  await page.evaluate(`lumacrest.fs.stat('/d/t1.mgz').then(({ data }) =>
    fake.answer({ fsStat: () => ({ ok: true, data: { ...data, path: '/d/t1.mgz' } }) }))`)
  // The address says D:/t1.mgz while the stat answers /d/t1.mgz. Both end in t1.mgz, the tab name
  // that openFile waits for.
  await openFile(page, 'D:/t1.mgz', '&overlay=/d/mask.notes')
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Converter agora' }).click()
  await page.getByText('O arquivo termina antes da hora.').waitFor()
  await page.evaluate(`fake.answer({ imgConvert: (path, { force }) => ({ ok: true, data: {
    path: '/cache/t1.notes', kind: 'nifti', sourceFormat: 'MGH/MGZ', reader: 'conversor de volumes',
    notes: ['Sem posição no arquivo.', 'Outra.'], cached: !force } }) })`)
  // The fake sets "cached" to the opposite of "force". A plain attempt thus reads "de uma
  // conversão anterior", and "Converter de novo", which forces, reads "convertido agora".
  await page.getByRole('button', { name: 'Tentar novamente' }).click()
  await page.getByText('Sem posição no arquivo.').waitFor()
  await page.getByText('Origem: MGH/MGZ · de uma conversão anterior').waitFor()

  // What was done on the converted file is asked for before it is converted again.
  const notes = page.getByRole('textbox', { name: '/cache/t1.notes' })
  expect(await notes.getAttribute('data-overlay')).toBe('/d/mask.notes')
  await notes.fill('duas lesões')
  await page.getByRole('button', { name: 'Converter de novo' }).click()
  await answer(page, 'Cancelar')
  expect(await notes.inputValue()).toBe('duas lesões')
  await page.getByRole('button', { name: 'Converter de novo' }).click()
  await answer(page, 'Converter')
  await page.getByText('Origem: MGH/MGZ · convertido agora').waitFor()
  await expect.poll(() => notes.inputValue()).toBe('')

  // What a file that has changed was converted into says nothing of it.
  await page.evaluate(`lumacrest.fs.stat('/d/t1.mgz').then(({ data }) =>
    fake.answer({ fsStat: () => ({ ok: true, data: { ...data, modifiedAt: 'later' } }) }))`)
  await page.evaluate(`location.hash = '#/biblioteca'`)
  await notes.waitFor({ state: 'hidden' })
  await page.goBack()
  // The text last said "convertido agora". Now that modifiedAt differs, the viewer has to ask for
  // the conversion again, this time without force, and so the words change.
  await page.getByText('Origem: MGH/MGZ · de uma conversão anterior').waitFor()
  await page.close()
})

test('two files stand side by side, and the keyboard does everything', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  for (const name of ['a', 'b', 'c']) await openFile(page, `/d/${name}.notes`)
  await page.getByRole('button', { name: 'Dividir' }).press('Enter')
  // Names the boxes on display in the order of the page, with a star on the one in use. c was
  // opened last, so the split begins as b and c with the star on c.
  const shown = () =>
    page
      .locator('textarea[data-displayed=true]')
      .evaluateAll((all) => all.map((box) => box.ariaLabel + (box.dataset.inUse === 'true' ? '*' : '')))
  await expect.poll(shown).toEqual(['/d/b.notes', '/d/c.notes*'])
  await page.getByRole('textbox', { name: '/d/b.notes' }).focus()
  await expect.poll(shown).toEqual(['/d/b.notes*', '/d/c.notes'])
  expect(await seriousFaults(page)).toEqual([])

  // Another document takes the place of the one in use.
  await page.getByRole('tab', { name: 'b.notes' }).press('ArrowLeft')
  await expect.poll(shown).toEqual(['/d/a.notes*', '/d/c.notes'])
  await expect.poll(() => page.evaluate('document.activeElement.title')).toBe('/d/a.notes')
  // One step back from a, the first tab, leads round to c. It is on display already, so the star
  // moves and neither side changes its file.
  await page.keyboard.press('Control+Shift+Tab')
  await expect.poll(shown).toEqual(['/d/a.notes', '/d/c.notes*'])
  await page.keyboard.press('Control+w')
  await page.keyboard.press('Control+w')
  await expect.poll(() => tabs(page)).toHaveLength(1)
  await expect.poll(shown).toHaveLength(1)
  await page.close()
})

test('a choice of many files opens the first twenty and tells of those that failed', async () => {
  const page = await ui.open('#/biblioteca')
  // The answers are in place before the address changes, since the action in it opens the file
  // choice. The pattern catches /d/0.zip to /d/3.zip; /d/10.zip escapes it, because a dot must
  // follow the first digit.
  await page.evaluate(`{
    const paths = Array.from({ length: 25 }, (_, i) => '/d/' + i + '.zip')
    fake.answer({
      fsPickFiles: () => paths,
      fsStat: (path) => /^.d.[0-3]\\./.test(path)
        ? { ok: false, error: 'Não existe.' }
        : { ok: true, data: { path, name: path.slice(3), kind: 'archive', ext: 'zip' } },
    })
    location.hash = '#/visualizador?acao=abrir-imagem'
  }`)
  await page.getByText('Foram abertos os primeiros 20 dos 25 escolhidos.').waitFor()
  await page.getByText('4 arquivos não foram abertos').waitFor()
  await page
    .getByText('0.zip: Não existe. · 1.zip: Não existe. · 2.zip: Não existe.', { exact: true })
    .waitFor()
  // Of 25 chosen, 20 are tried and 4 fail, which leaves 16 tabs. The message above names the first
  // three failures and leaves out the fourth.
  expect(await tabs(page)).toHaveLength(16)
  expect(await page.evaluate('location.hash')).toBe('#/visualizador')
  await page.close()
})

test('another screen leaves everything as it was, but for what changed on the disk meanwhile', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  // The entries are fetched first, while the fake still answers in its own way. From then on
  // modifiedAt is read at each call, so one assignment changes all three files at once, and the
  // table's first row, "before0" or "after0", tells which reading is on display.
  await page.evaluate(`Promise.all(['a.tsv', 'b.notes', 'c.notes'].map((name) => lumacrest.fs.stat('/d/' + name)))
    .then((entries) => {
      globalThis.modifiedAt = 'before'
      fake.answer({
        fsStat: (path) => ({ ok: true, data: { ...entries.find(({ data }) => data.path === path).data, modifiedAt } }),
        fsReadTable: () => ({ ok: true, data: {
          columns: ['id'], rows: Array.from({ length: 150 }, (_, i) => [modifiedAt + i]), totalRows: 150 } }),
      })
    })`)
  // Goes to another screen, runs "meanwhile" there and comes back through the history. No dialog
  // may be open over there: neither a question about unsaved work nor the column summary that is
  // open at the first call.
  const lookAway = async (meanwhile = '') => {
    await page.evaluate(`location.hash = '#/biblioteca'`)
    await page.locator('.viewer-route').waitFor({ state: 'hidden' })
    expect(await page.getByRole('dialog').count()).toBe(0)
    await page.evaluate(meanwhile)
    await page.goBack()
    await page.locator('.viewer-route').waitFor()
  }
  const table = page.locator('.sheet')
  await openFile(page, '/d/a.tsv')
  await table.evaluate((sheet) => sheet.scrollTo({ top: 900 }))
  await openFile(page, '/d/b.notes')
  await openFile(page, '/d/c.notes')
  const [unsaved, seen] = ['b', 'c'].map((name) => page.getByRole('textbox', { name: `/d/${name}.notes` }))
  await seen!.waitFor()

  // The address still names the last file, but the person was looking at the first.
  await page.getByRole('tab', { name: 'a.tsv' }).click()
  await page.getByRole('button', { name: 'Resumo das colunas' }).click()
  await page.getByRole('dialog').waitFor()
  await lookAway()
  expect(await table.evaluate((sheet) => sheet.scrollTop)).toBe(900)

  await page.getByRole('tab', { name: 'b.notes' }).click()
  await unsaved!.fill('três lesões')
  // b.notes has unsaved text, so the change is told and not acted on, and reading anew asks once
  // more. a.tsv has nothing to lose and shows "after0" unasked.
  await lookAway(`globalThis.modifiedAt = 'after'`)
  await page.getByText('O arquivo mudou no disco').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Ler de novo' }).click()
  await answer(page, 'Cancelar')
  expect(await unsaved!.inputValue()).toBe('três lesões')
  await page.getByRole('button', { name: 'Ler de novo' }).click()
  await answer(page, 'Ler de novo')
  await expect.poll(() => unsaved!.inputValue()).toBe('')
  await page.getByRole('tab', { name: 'a.tsv' }).click()
  await page.getByText('after0').waitFor()
  await page.close()
})
