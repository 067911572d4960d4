/*
 * Checks the R playground: its editor, the history of what was run, the console and the lifetime
 * of the session. Most tests go through openSession, which starts a made-up R in a plain browser,
 * and send console output by fake.emit where they need it. One test uses the whole application
 * instead, with a real R process that has to end with it.
 */
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/**
 * Opens a new page and returns once both R and the editor are ready, since typing before that
 * would be lost. Whoever calls it closes the page.
 */
async function openSession() {
  const page = await ui.open('#/playground')
  await page.getByRole('button', { name: 'Iniciar o R' }).click()
  await page.getByText('R 4.4.1 pronto').waitFor()
  await page.locator('.monaco-editor').waitFor()
  const editor = page.locator('.playground .editor')
  return {
    page,
    editor,
    log: page.getByRole('log', { name: 'Console' }),
    // The click gives the editor the focus; the text is added where the caret then is, without
    // clearing anything.
    async type(code: string) {
      await editor.locator('.view-lines').click()
      await page.keyboard.type(code)
    },
    // The widget writes blanks that don't break.
    code: async () =>
      (await editor.locator('.view-line').allInnerTexts()).map((line) => line.replaceAll('\xa0', ' ')),
  }
}

test('the keyboard can leave the editor', async () => {
  const { page, editor, type, code } = await openSession()
  // Counts the focused elements within the editor: 1 while the keyboard is in it, 0 once it has
  // left.
  const isInside = () => editor.locator(':focus').count()
  await type('x')
  await page.keyboard.press('Tab')
  expect(await isInside()).toBe(1)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Tab')
  // The first Tab wrote a blank after the x. After Escape the second one moves the focus out and
  // must leave the text as it is.
  expect([await isInside(), await code()]).toEqual([0, ['x ']])
  await page.close()
})

test('code is run, brought back, run in part and completed with an example', async () => {
  const { page, log, type, code } = await openSession()
  await type('x <- 1\ny <- 2')
  await page.keyboard.press('Control+Enter')
  await page.getByText('Pronto em').waitFor()
  // The editor is empty again after a run, so this stands alone and is echoed below as '> z'.
  await type('z')
  await page.keyboard.press('Control+Enter')
  await page.getByText('Pronto em').nth(1).waitFor()

  // Two pieces of code have been run. Three presses still have to end on the older one, with both
  // of its lines.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await expect.poll(code).toEqual(['x <- 1', 'y <- 2'])
  // Selects from the caret back to the start of its line, so that 'y <- 2' alone is run.
  await page.keyboard.press('Shift+Home')
  await page.keyboard.press('Control+Enter')
  await page.getByText('Pronto em').nth(2).waitFor()
  expect((await log.locator('.l-cmd').allInnerTexts()).slice(-2)).toEqual(['> z', '> y <- 2'])

  // End gives up the selection, so that the example joins the two lines already there, making
  // four, and doesn't replace any.
  await page.keyboard.press('End')
  await page.getByRole('button', { name: /^pg_corte/ }).click()
  await expect.poll(code).toHaveLength(4)
  expect((await code())[3]).toBe('dim(fatia)')
  await page.close()
})

test('what R does while another screen is looked at is there afterwards', async () => {
  const { page, log, type, code } = await openSession()
  await type('Sys.sleep(60)')
  await page.keyboard.press('Control+Enter')
  // Typed but not run, so it has to be kept as a draft while the other screen is shown.
  await type('depois')
  await page.evaluate(`location.hash = '#/biblioteca'`)
  await page.getByRole('heading', { name: 'Biblioteca' }).waitFor()
  // The output arrives while the playground is off the screen; the console has to show it all the
  // same afterwards.
  await page.evaluate(`fake.emit('rSession', { type: 'stdout', text: 'enquanto isso' })`)
  await page.evaluate(`location.hash = '#/playground'`)
  await log.getByText('enquanto isso').waitFor()
  await expect.poll(code).toEqual(['depois'])
  await page.locator('.playground').getByRole('button', { name: 'Interromper' }).last().click()
  await page.getByText('Parou com erro').waitFor()
  await page.close()
})

test('a flooded console holds still for who reads further up, and shows the end to who goes back', async () => {
  const { page, log } = await openSession()
  // Sends 5000 numbered lines in one go: flood(5000) gives 'linha 5000' to 'linha 9999'.
  const flood = (from: number) =>
    page.evaluate(`for (let n = ${from}; n < ${from + 5000}; n++)
      fake.emit('rSession', { type: 'stdout', text: 'linha ' + n })`)
  await flood(0)
  await log.getByText('linha 4999', { exact: true }).waitFor()
  await log.press('Home')
  const held = page.getByText('3.000 linhas, parado aqui')
  await held.waitFor()
  // The console keeps 3000 lines, so of 0 to 4999 the oldest one left is 2000.
  await log.getByText('linha 2000', { exact: true }).waitFor()
  await flood(5000)
  // The button is drawn after the lines: when it has moved on, so would they have.
  await page.getByRole('button', { name: 'Ir ao fim' }).waitFor()
  // Another 5000 lines have arrived, yet the first line shown is still 2000, because the reader
  // had scrolled up.
  expect(await log.locator('.l-stdout').first().innerText()).toBe('linha 2000')
  await page.getByRole('button', { name: 'Ir ao fim' }).click()
  await log.getByText('linha 9999', { exact: true }).waitFor()
  // Back at the end the limit holds again: of 10000 lines the last 3000 are shown, from 7000 to
  // 9999.
  expect(await log.locator('.log > div').count()).toBe(3000)
  await page.close()
})

test('R reads a scan and draws it, and ends with the application', async () => {
  const { page, close } = await openApp()
  try {
    await page.evaluate(`location.hash = '#/playground'`)
    await page.locator('.welcome .primary').click()
    await page.locator('.playground .dot.ok').waitFor()
    await page.locator('.playground .view-lines').click()
    // Inserted in one piece instead of key by key, so the editor doesn't add brackets or indents
    // of its own. Sys.getpid() comes last, as its output is read from the last line.
    await page.keyboard.insertText(`img <- pg_ler("${resolve('examples/cabeca-t1.nii.gz')}")
pg_mostrar(img, indice = 50)
Sys.getpid()`)
    await page.keyboard.press('Control+Enter')
    await page.locator('.object', { hasText: '88 × 104 × 92' }).waitFor()
    await expect
      .poll(() => page.evaluate('document.querySelector(".playground .plot img")?.naturalWidth'))
      .toBeGreaterThan(1000)
    // R prints something like '[1] 4321'; splitting at the blank and skipping the first part
    // leaves the process id.
    const [, id] = (await page.locator('.playground .l-stdout').last().innerText()).split(' ')
    // Linux keeps this file while the process exists. Finding it first gives its absence after
    // close a meaning.
    expect(existsSync(`/proc/${id}/stat`)).toBe(true)
    await close()
    expect(existsSync(`/proc/${id}/stat`)).toBe(false)
  } finally {
    // Also reached when an expectation above has failed. After a success it is the second call, so
    // close has to bear being called twice.
    await close()
  }
})

// Looks at three states: the welcome before R is started, the results after a run, and the dialog
// for choosing files.
test('no serious accessibility fault', async () => {
  const welcome = await ui.open('#/playground')
  await welcome.getByRole('button', { name: 'Iniciar o R' }).waitFor()
  expect(await seriousFaults(welcome)).toEqual([])
  await welcome.close()
  const { page, type } = await openSession()
  await type('x <- 1')
  await page.keyboard.press('Control+Enter')
  await page.getByText('Pronto em').waitFor()
  await page.getByRole('tab', { name: 'Resultado' }).click()
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Escolher arquivos' }).click()
  await page.getByRole('dialog').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})
