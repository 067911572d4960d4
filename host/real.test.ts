/*
 * Starts the built application and drives its page with key presses, scripts and requests, then
 * checks what comes back. Answers arrive in two ways: as results of requests made in the page, and
 * as reports of the application that `heard` waits for. The tests up to the crash share one trial,
 * so whatever they change in its page has to be undone. The later ones end or kill the application
 * and therefore start their own.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { PageWindow } from './page/global'
import { buildTrial, spawnTrial, startTrial, type Trial } from './trial/start'

declare const lumacrestWindow: PageWindow

let trial: Trial
beforeAll(async () => {
  await buildTrial()
  trial = await startTrial()
})
afterAll(() => trial.close())

/** Sends a request from the page. */
function invoke(channel: string, ...args: unknown[]): Promise<unknown> {
  // Playwright hands a single argument to the function it runs in the page, so name and values
  // travel as a pair.
  const call = [channel, args] as const
  return trial.page.evaluate(([name, values]) => lumacrestWindow.invoke(name, values), call)
}

test('page and back end exchange values as they are', async () => {
  const back = await trial.page.evaluate(async () => {
    const samples = new Float32Array(500_000).map((_, index) => index / 3)
    samples[7] = Number.NaN
    // JSON would turn NaN into null and drop `none`.
    const sent = { samples, mean: Number.NaN, none: undefined }
    const got = (await lumacrestWindow.invoke('echo', [sent])) as typeof sent
    // `Object.is` takes NaN as equal to NaN; with `===` the sample at index 7 would count as
    // changed.
    const same = got.samples.every((value, index) => Object.is(value, samples[index]))
    return { same, length: got.samples.length, mean: got.mean, keys: Object.keys(got) }
  })
  // The keys are compared by themselves because `toEqual` overlooks a property that is undefined.
  expect(back).toEqual({ same: true, length: 500_000, mean: Number.NaN, keys: ['samples', 'mean', 'none'] })
  await expect(invoke('fail')).rejects.toThrow('the disk is full')
  await expect(invoke('nobody')).rejects.toThrow('nobody')
})

test('keys belong to the page first, then to the menu, and never to the browser', async () => {
  const { page, heard, unheard } = trial
  await page.keyboard.press('Control+n')
  await heard('new')

  // The page now claims the key, so this second press must not reach the menu.
  await page.evaluate(`document.onkeydown = (event) => event.key === 'n' && event.preventDefault()`)
  await page.keyboard.press('Control+n')
  await page.evaluate(`document.onkeydown = null`)
  await page.keyboard.press('Control+t')
  // A round trip to the back end gives a wrong "new" time to be reported before its absence is
  // checked.
  await invoke('save')
  await heard('saved')
  expect(unheard).not.toContain('["new"]')
  // A Control+t that reached the browser would have opened a second tab.
  expect(page.context().pages()).toHaveLength(1)

  await page.focus('#field')
  // Select all, cut, paste, paste: 'abc' is taken out and put back twice, which makes 'abcabc'.
  for (const key of ['a', 'x', 'v', 'v']) await page.keyboard.press(`Control+${key}`)
  expect(await page.inputValue('#field')).toBe('abcabc')

  // Some keyboards have a plus that needs no Shift.
  await page.evaluate(`document.onkeydown = (event) => {
    const { get } = Object.getOwnPropertyDescriptor(Event.prototype, 'defaultPrevented')
    globalThis.stopped = get.call(event)
  }`)
  // The second value tells whether the key's default was already prevented when the handler ran.
  // The getter comes from the prototype, so a property set on the event itself cannot hide the
  // real state.
  for (const [key, stopped] of [
    ['NumpadAdd', false],
    ['p', true],
  ] as const) {
    await page.keyboard.press(`Control+${key}`)
    // The key stands beside the result so that a failure names it.
    expect([key, await page.evaluate('stopped')]).toEqual([key, stopped])
  }
  await page.evaluate(`document.onkeydown = null`)
})

test('what the page may not have is refused without a question, and told', async () => {
  const { page, heard } = trial
  const attempts = {
    camera: 'navigator.mediaDevices.getUserMedia({ video: true })',
    'display-capture': 'navigator.mediaDevices.getDisplayMedia()',
    'clipboard-read': 'navigator.clipboard.readText()',
  }
  for (const [name, attempt] of Object.entries(attempts)) {
    // A question to the user would leave the promise pending, so only a refusal at once gets past
    // this line.
    await expect(page.evaluate(attempt)).rejects.toThrow()
    await heard('refused', name)
  }
})

test('what leads outside is handed over and never shown', async () => {
  const { page, heard } = trial
  // Each address is what the application has to report, and its script is one way for a page to go
  // there.
  const attempts = {
    'https://example.org/href': `location.href = 'https://example.org/href'`,
    'mailto:ana@example.org': `location.href = 'mailto:ana@example.org'`,
    'https://example.org/open': `window.open('https://example.org/open')`,
    'https://example.org/form': `(() => {
      const form = Object.assign(document.createElement('form'), { action: 'https://example.org/form', method: 'post' })
      document.body.append(form)
      form.submit()
    })()`,
  }
  const before = page.url()
  for (const [address, attempt] of Object.entries(attempts)) {
    await page.evaluate(attempt)
    await heard('outside', address)
  }
  // Not even past the page's own guard.
  const session = await page.context().newCDPSession(page)
  // The protocol navigates without running any code of the page, so only the host can stop this
  // one.
  await session.send('Page.navigate', { url: 'https://example.org/steered' })
  await heard('outside', 'https://example.org/steered')
  expect(page.url()).toBe(before)
  expect(page.context().pages()).toHaveLength(1)
})

test('messages are drawn by the page and answered by keys or by button', async () => {
  const { page } = trial
  const options = { message: 'Remove it?', buttons: ['Remove', 'Keep'], defaultId: 0, cancelId: 1 }
  const ask = async (answer: () => Promise<void>) => {
    // Not awaited here: the answer comes only after the dialog has been dealt with, and waiting
    // for it first would never end.
    const chosen = invoke('message', options)
    await page.getByRole('dialog').waitFor()
    await answer()
    return chosen
  }
  // The numbers are positions in `buttons`: Enter gives `defaultId`, 0, and Escape gives
  // `cancelId`, 1, the same as a click on Keep.
  expect(await ask(() => page.keyboard.press('Enter'))).toBe(0)
  expect(await ask(() => page.keyboard.press('Escape'))).toBe(1)
  expect(await ask(() => page.getByText('Keep').click())).toBe(1)
})

test('files are chosen, and names to save under, without a dialog of the system', async () => {
  const { page, userData } = trial
  const folder = join(userData, 'files')
  mkdirSync(join(folder, 'inner'), { recursive: true })
  // The capital ending must match the filter 'nii', and c.txt must be left out of the list.
  for (const name of ['a.nii.gz', 'b.NII', 'c.txt']) writeFileSync(join(folder, name), '')
  const filters = [{ name: 'Volumes', extensions: ['nii', 'nii.gz'] }]

  const files = invoke('open', { kind: 'file', multiple: true, filters })
  await page.getByRole('textbox', { name: 'Folder' }).fill(folder)
  await page.keyboard.press('Enter')
  const list = page.getByRole('listbox', { name: 'Folder' })
  await list.getByText('b.NII').waitFor()
  expect(await list.getByRole('option').allTextContents()).toEqual(['📁 inner', 'a.nii.gz', 'b.NII'])
  await list.selectOption(['a.nii.gz', 'b.NII'])
  await page.getByText('Choose').click()
  expect(await files).toEqual([join(folder, 'a.nii.gz'), join(folder, 'b.NII')])

  const saved = invoke('save-as', {
    defaultPath: join(folder, 'notes.txt'),
    filters: [{ name: 'Text', extensions: ['txt'] }],
    confirmOverwrite: true,
  })
  // Typed over the proposed name, whose ending stays.
  await page.getByRole('textbox', { name: 'File name' }).and(page.locator(':focus')).waitFor()
  // Only 'notes' is selected in 'notes.txt', so typing 'c' makes 'c.txt', which exists and brings
  // up the question.
  await page.keyboard.type('c')
  await page.keyboard.press('Enter')
  await page.getByText('Replace c.txt?').waitFor()
  // Declines the replacement only; the dialog for the name stays open and takes another one.
  await page.keyboard.press('Escape')
  await page.getByRole('textbox', { name: 'File name' }).fill('d.nii.gz')
  await page.keyboard.press('Enter')
  // The typed ending is kept although the filter names only 'txt'.
  expect(await saved).toBe(join(folder, 'd.nii.gz'))
})

test('a second start tells the first and leaves', async () => {
  // The same data folder makes this a second start; with a folder of its own it would run beside
  // the first.
  const second = spawnTrial(trial.userData)
  await Promise.all([trial.heard('second instance'), second.heard('ended')])
})

test('a page that crashed comes back', async () => {
  const session = await trial.page.context().newCDPSession(trial.page)
  // The page that should answer is the one that dies, so the call is not awaited and its failure
  // is swallowed.
  session.send('Page.crash').catch(() => {})
  await trial.heard('gone', 'crashed')
  await trial.heard('loaded')
})

test('data on its way is saved before the window goes', async () => {
  const { page, close, heard } = await startTrial()
  await page.evaluate(() => {
    // The braces drop the promise, so `evaluate` returns while the three megabytes may still be
    // under way.
    lumacrestWindow.invoke('save', [new Uint8Array(3_000_000)])
  })
  await Promise.all([close(), heard('saved')])
})

test('the page has a say before it closes, reloads or quits, but not against a signal', async () => {
  const { page, heard, process } = await startTrial()
  // Whoever listens here leaves the browser's questions to the host.
  page.on('dialog', () => {})
  // An analysis goes on when the page is reloaded: nobody is asked.
  await page.evaluate(() => {
    const mayLeave = async () => false
    // `mayLeave` would refuse, but nothing is at stake in a reload, so the page goes without
    // asking it.
    lumacrestWindow.guardLeaving({ atStake: (ending) => ending !== 'reload', mayLeave })
    Object.assign(globalThis, { asked: 'before' })
  })
  await page.keyboard.press('F5')
  // Gives 'stringobject' until the reload has wiped the mark and the new page has its
  // `lumacrestWindow` again.
  await expect.poll(() => page.evaluate('typeof asked + typeof lumacrestWindow')).toBe('undefinedobject')

  await page.evaluate(() => {
    const asked: string[] = []
    // `push` returns the new length, at least 1, so this notes the ending and always answers
    // false.
    const mayLeave = async (ending: string) => asked.push(ending) < 0
    lumacrestWindow.guardLeaving({ atStake: () => true, mayLeave })
    Object.assign(globalThis, { asked })
  })
  const asked = () => page.evaluate('asked')
  await page.keyboard.press('F5')
  // The list lives in the page, so finding it also shows that the reload did not happen.
  await expect.poll(asked).toEqual(['reload'])
  await page.keyboard.press('Control+Q')
  await expect.poll(asked).toEqual(['reload', 'quit'])
  // As the window's own button does.
  await page.close({ runBeforeUnload: true })
  await expect.poll(asked).toEqual(['reload', 'quit', 'close'])
  // This is the trial's process, not the test's own; the signal must end it although the page
  // still refuses.
  process.kill()
  await heard('ended')
})

test.runIf(process.platform === 'linux')(
  'a browser that never answers ends with the application',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'hanging-'))
    const file = join(folder, 'pid')
    // `exec` keeps the process number, so the one written to the file is that of the sleeping
    // program.
    const program = `#!/bin/sh\necho $$ > '${file}'\nexec sleep 200\n`
    writeFileSync(join(folder, 'chromium'), program, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    const { process: application, heard } = spawnTrial()
    vi.unstubAllEnvs()
    // The file exists before its content does; the line break comes last and shows that the number
    // is whole.
    await expect.poll(() => existsSync(file) && readFileSync(file, 'utf8')).toContain('\n')
    application.kill()
    await heard('ended')
    const browser = `/proc/${readFileSync(file, 'utf8').trim()}`
    await expect.poll(() => existsSync(browser)).toBe(false)
  },
)

test('neither process outlives the other, and a new start goes on at once', async () => {
  const first = spawnTrial()
  await first.heard('loaded')
  // SIGKILL leaves the application no chance to tidy up, so the next start meets whatever its
  // browser left in the folder.
  first.process.kill('SIGKILL')
  const next = spawnTrial(first.userData)
  await next.heard('loaded')
  // The lock is a symbolic link whose target ends in the browser's process number, so the link
  // itself is read.
  const [browser] = /\d+$/.exec(readlinkSync(join(next.userData, 'browser', 'SingletonLock')))!
  process.kill(Number(browser), 'SIGKILL')
  await next.heard('ended')
})
