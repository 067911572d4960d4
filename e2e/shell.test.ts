/*
 * Drives the program through Playwright in the way a person would, by keys, clicks and what can be
 * read on the screen. Two hosts start once for all tests: `app`, opened signed out with an account
 * and a profile folder, and `ui`, which opens a new page on request whose answers can be set
 * through its global `fake`. The first two tests share the one page of `app`, and the first leaves
 * it signed out again. The others take a page from `ui`, set answers where they need them before
 * acting, and close it at the end.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { urlDeArquivo } from '../ui/shell/files'
import { seriousFaults } from './accessibility'
import { type App, openApp } from './app'
import { type Interface, startInterface } from './interface'

let app: App
let ui: Interface
beforeAll(async () => {
  ;[app, ui] = await Promise.all([openApp({ signedIn: false }), startInterface()])
})
// Both variables are still unset if the start failed, as they are assigned together once both
// hosts are up. The optional calls keep a second error from covering the first.
afterAll(() => Promise.all([app?.close(), ui?.close()]))

test('a person signs in, goes to a screen by keyboard alone, and signs out', async () => {
  const { page, account } = app
  const email = page.locator('[name="username"]')
  // The two commands need something to remove: with an empty field, the check for '' below would
  // pass even if they did nothing.
  await email.fill('descartado')
  // The menu's commands reach the field that had the focus before the menu took it.
  for (const command of [/^(Select all|Selecionar tudo)/, /^(Cut|Recortar)/]) {
    await page.locator('.menubar > button').nth(1).click()
    await page.getByRole('menuitem', { name: command }).click()
  }
  await expect.poll(() => email.inputValue()).toBe('')

  // The field is not clicked first, so the address lands in it only if the focus is back there
  // once the menu has closed.
  await page.keyboard.type(account.email)
  await page.keyboard.press('Tab')
  await page.keyboard.type(account.password)
  await page.keyboard.press('Enter')
  await page.locator('.shell').waitFor()
  await page.keyboard.press('Control+K')
  await page.getByRole('combobox', { name: 'What to search for' }).waitFor()
  await page.keyboard.type('historial')
  // Enter takes an entry from the list, so it has to wait until the search has brought one.
  await page.getByRole('listbox').getByRole('option').first().waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(() => new URL(page.url()).hash).toBe('#/historico')
  // The menu's key for the console, which is not the palette's.
  await page.keyboard.press('Control+Shift+K')
  await expect.poll(() => new URL(page.url()).hash).toBe('#/laboratorio')

  await page.locator('.account').click()
  // End reaches the last entry of the account's menu, which has to be the one that signs out. An
  // entry added below it would be pressed instead.
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.locator('.login').waitFor()
})

test('the page shows pictures of the workspace, and none from elsewhere on the disk', async () => {
  // The name holds what a URL gives a meaning of its own: left as it is, `#` would begin a
  // fragment and `%` an escape. The picture loads only if `urlDeArquivo` encodes them.
  const inWorkspace = join(app.profile, 'workspace', 'fatia ç #1 100%.svg')
  const elsewhere = join(app.profile, 'fatia.svg')
  // Both files have the same content, so a different outcome can only come from where they lie.
  for (const path of [inWorkspace, elsewhere])
    writeFileSync(path, '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  // A failed load resolves with 'refused' instead of rejecting, so both outcomes can be compared
  // as plain values. `JSON.stringify` makes the address a quoted literal within the script.
  const width = (path: string) =>
    app.page.evaluate(`new Promise((answer) => {
      const picture = new Image()
      picture.onload = () => answer(picture.width)
      picture.onerror = () => answer('refused')
      picture.src = ${JSON.stringify(urlDeArquivo(path))}
    })`)
  expect(await width(inWorkspace)).toBe(9)
  expect(await width(elsewhere)).toBe('refused')
})

test.each([
  ['http-401', 'Entrada recusada', 'Confira a senha e tente de novo.'],
  ['timeout', 'O portal não respondeu', 'Portal inacessível'],
  ['invalid-input', 'Não foi possível entrar', 'Portal acessível'],
])('a sign-in refused with %s says what to do', async (code, title, elsewhere) => {
  const page = await ui.open('?signedOut')
  // The function runs inside the page and sees no variables of the test, so the answer is handed
  // over as an argument.
  await page.evaluate(
    (answer) => {
      // biome-ignore lint/suspicious/noExplicitAny: a global of the development page
      ;(globalThis as any).fake.answer({ authLogin: () => answer })
    },
    { ok: false, error: 'Assim não dá.', code },
  )
  // The spaces around the address must be gone from the request, while those around the password
  // below must stay, since they can be part of it.
  await page.locator('[name="username"]').fill(' ana@lab.example ')
  // This first Enter, without a password, must only bring up the hint. The list compared at the
  // end holds a single request, so one sent here would fail the test.
  await page.keyboard.press('Enter')
  await page.getByText('Escreva a sua senha.').waitFor()
  await page.locator('[name="password"]').fill(' x ')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText(title).waitFor()
  await page.getByText(elsewhere).waitFor()
  const sent = await page.evaluate('fake.requests.filter(([key]) => key === "authLogin")')
  expect(sent).toEqual([['authLogin', { email: 'ana@lab.example', password: ' x ', remember: true }]])
  await page.close()
})

test('a change of language redraws texts and numbers at once', async () => {
  const page = await ui.open('#/configuracoes?aba=aparencia')
  await page.getByText('84,2 MB').waitFor()
  // The page is not reloaded after this: the decimal comma of 84,2 has to become the point of 84.2
  // in what already stands on the screen.
  await page.locator('.settings select').first().selectOption('en')
  await page.getByText('Downloading 1 file · 84.2 MB').waitFor()
  expect(await page.evaluate('document.documentElement.lang')).toBe('en-US')
  await page.close()
})

test('a dialog above another gets the keys', async () => {
  const page = await ui.open('#/configuracoes?aba=conta')
  const dialogs = page.getByRole('dialog')
  // The name is accepted in either language, so the test does not depend on the one the page
  // starts in.
  await page.getByRole('button', { name: /^(Sair da conta|Sign out)$/ }).click()
  await dialogs.waitFor()
  await page.keyboard.press('Control+K')
  // The combobox belongs to the palette, which now lies above the first dialog. If the lower one
  // held on to the focus, the typed letters would not arrive here.
  await page.getByRole('combobox').waitFor()
  await page.keyboard.type('hist')
  expect(await page.getByRole('combobox').inputValue()).toBe('hist')
  // One Escape may close only the upper dialog, hence a count of 1 and not 0 afterwards.
  await page.keyboard.press('Escape')
  await expect.poll(() => dialogs.count()).toBe(1)
  // The keys come back to the one below a moment after the upper one is gone.
  await page.locator('[role=dialog]:focus, [role=dialog] :focus').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => dialogs.count()).toBe(0)
  await page.close()
})

test('a message lets the press through to what it covers, and keeps its own button', async () => {
  const page = await ui.open('#/pecas')
  await page.getByRole('button', { name: 'info', exact: true }).click()
  const message = page.locator('.toast')
  const { x, y, width, height } = (await message.boundingBox())!
  // `elementFromPoint` passes over elements that let the pointer through, so at the middle of the
  // message it must find something outside `.toasts`. It takes the same viewport coordinates that
  // `boundingBox` gives.
  const pressed = (x: number, y: number) =>
    page.evaluate<boolean>(`Boolean(document.elementFromPoint(${x}, ${y}).closest('.toasts'))`)
  expect(await pressed(x + width / 2, y + height / 2)).toBe(false)
  // Playwright clicks only where the button itself would receive the press, so this also shows
  // that the button is not passed over like the rest.
  await message.getByRole('button').click()
  await message.waitFor({ state: 'detached' })
  await page.close()
})

test('Escape closes a dialog whose button is busy', async () => {
  const page = await ui.open('?signedOut')
  // biome-ignore lint/suspicious/noExplicitAny: a global of the development page
  await page.evaluate(() => (globalThis as any).fake.answer({ authCheckPortal: () => new Promise(() => {}) }))
  await page.locator('.login > header button').last().click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: /^(Testar conexão|Test connection)$/ }).click()
  // The portal check was given a promise that never settles, so the button stays busy for good.
  // Waiting for that state makes sure Escape comes during the check and not before it.
  await dialog.locator('[aria-busy=true]').waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  await page.close()
})

test('a screen that cannot be loaded says so, and comes when it is tried again', async () => {
  const page = await ui.open()
  // Matches the screen's module under either form of its address, such as `/library/index.tsx`
  // from source or `/library-abc.js` from a bundle.
  const itsCode = /\/library(\/index\.tsx|-[^/]*\.js)/
  await page.route(itsCode, (request) => request.abort())
  // The route only catches requests made after it is set; the reload drops whatever the page had
  // loaded before.
  await page.reload()
  await page
    .locator('.rail')
    .getByText(/^(Biblioteca|Library)$/)
    .click()
  const again = page.getByRole('button', { name: /^(Tentar novamente|Try again)$/ })
  await again.waitFor()
  // The block has to go before the button is pressed, or the second attempt would fail like the
  // first.
  await page.unroute(itsCode)
  await again.click()
  await page.locator('.library').waitFor()
  await page.close()
})

test("a stranger's document can neither run, ask, restyle nor fetch anything", async () => {
  // Bundles the renderer in memory, without the project's configuration, into one script that
  // defines the global `markdown`. The page can then run it from a string.
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry: 'ui/shell/markdown.ts', name: 'markdown', formats: ['iife'] } },
  })
  // The result is an array with one output for the single format, and the first item in it is the
  // entry chunk with its code.
  const { code } = (built as Rolldown.RolldownOutput[])[0]!.output[0]
  const page = await ui.open()
  const html = await page.evaluate<string>(`${code}; markdown.renderMarkdown(${JSON.stringify(HOSTILE)})`)
  // What is left shows the rules: the `javascript:` link loses its address but keeps its text, the
  // remote picture shrinks to its description, the embedded one stays, and the last paragraph
  // loses its style and handler. The other raw elements vanish with their content.
  expect(html.replaceAll('\n', '')).toBe(
    '<h1>Dados</h1>' +
      '<p><a href="https://exemplo.br/a" target="_blank" rel="noopener noreferrer">link</a> <a>mau</a> rastro ' +
      '<img src="data:image/png;base64,AAAA" alt="figura"></p>' +
      '<ul><li>☑ feito</li></ul><p>fim</p>',
  )
  await page.close()
})

/**
 * It may stand below the test that uses it, because test bodies run only after the whole module
 * has been evaluated.
 */
const HOSTILE = `# Dados
[link](https://exemplo.br/a) [mau](javascript:alert(1)) ![rastro](https://espia.example/x.png) ![figura](data:image/png;base64,AAAA)

- [x] feito

<script>alert(1)</script><style>*{display:none}</style><base href="https://mau.example"><meta http-equiv="refresh" content="0"><form action="/"><input name="senha"></form><iframe src="/"></iframe>

<p style="position:fixed" onclick="alert(1)">fim</p>
`

test.each<[string, string, ((page: Page) => Promise<void>)?]>([
  ['the kit', '#/pecas'],
  ['the frame', '?offline'],
  ['the sign-in', '?signedOut=Fim&idioma=en', (page) => page.locator('.sign-in .primary').click()],
  ['the first start', '?setup=no-rights'],
  ['the palette', '', (page) => page.keyboard.press('Control+K')],
  [
    'the Lab',
    '#/laboratorio?script=comparacao-grupos',
    (page) => page.locator('.form .button').nth(1).click(),
  ],
])('%s has no serious accessibility fault', async (_, address, act) => {
  const page = await ui.open(address, { width: 1100, height: 700 })
  // Some states have no address of their own. The optional third entry of a row brings them about
  // before the page is judged.
  await act?.(page)
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})
