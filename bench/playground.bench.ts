/*
 * Measures the playground while R prints: frames missed, the delay until the last line shows, and
 * the time an interruption takes. Code is typed into the editor once per application, and
 * Control+Enter then runs it. The last two benchmarks reach their page through session, which
 * keeps one open application between calls, so their ends close it.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type App, openApp } from '../e2e/app'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'

const LINES = 100_000
const PRINT = `for (i in 1:${LINES}) cat("linha", i, "\\n")`

/** With the code in the editor, where it stays. */
async function openSession({ page }: App, code: string) {
  await page.evaluate(`location.hash = '#/playground'`)
  await page.locator('.welcome .primary').click()
  await page.locator('.playground .dot.ok').waitFor()
  await page.locator('.playground .switch').click()
  await page.locator('.playground .view-lines').click()
  await page.keyboard.insertText(code)
}

/** Answers the milliseconds from when R tells its result until the console shows the last line. */
const SHOWN_AFTER_RESULT = `new Promise((shown) => {
  const stop = lumacrest.r.session.onEvent(({ type }) => {
    if (type !== 'result') return
    stop()
    const end = performance.now()
    const look = () => {
      const lines = document.querySelectorAll('.playground .l-stdout')
      if (lines[lines.length - 1]?.textContent === 'linha ${LINES} ') shown(performance.now() - end)
      else requestAnimationFrame(look)
    }
    look()
  })
})`

/** Answers the milliseconds from the click until R is ready for the next command. */
async function interrupt(page: Page): Promise<number> {
  await page.locator('.playground .view-lines').click()
  await page.keyboard.press('Control+Enter')
  const button = page.locator('.playground .running .danger')
  await button.waitFor()
  // Half a second of running before the clock starts, so the click meets a command under way.
  await pause(500)
  const start = performance.now()
  await button.click()
  await button.waitFor({ state: 'detached' })
  return performance.now() - start
}

let opened: Promise<App> | undefined
/**
 * The code counts just on the call that opens the application; later calls get the same promise
 * and their argument is ignored.
 */
const session = (code: string) => {
  opened ??= openApp().then(async (app) => {
    await openSession(app, code)
    return app
  })
  return opened
}

export default [
  framesMissed({
    name: 'Playground while R prints 100,000 lines',
    prepare: (app) => openSession(app, PRINT),
    async play({ mouse, keyboard }) {
      await keyboard.press('Control+Enter')
      // Sixty pauses of 50 ms make at least 3 s of movement, from (600, 500) to (895, 795).
      for (let step = 0; step < 60; step++) {
        await mouse.move(600 + 5 * step, 500 + 5 * step)
        await pause(50)
      }
    },
  }),
  {
    name: 'Its end in the console, after the end of R',
    async ours() {
      const { page } = await session(PRINT)
      // Not awaited yet: the listener has to be in the page before the command runs, or the result
      // could pass unheard.
      const shown = page.evaluate<number>(SHOWN_AFTER_RESULT)
      await page.keyboard.press('Control+Enter')
      await shown
      // The next run uses the same session, so this one waits until the page no longer shows R as
      // running.
      await page.locator('.playground .running').waitFor({ state: 'detached' })
      return shown
    },
    beside: 'the 2 s allowed',
    theirs: () => 2000,
    async end() {
      await (await opened)?.close()
      // Forgetting the closed application makes the next call of session open a new one with its
      // own code. Otherwise it would hand out the closed page.
      opened = undefined
    },
  },
  {
    name: 'Interrupting R while it prints without end',
    async ours() {
      const { page } = await session('repeat cat("linha\\n")')
      return interrupt(page)
    },
    beside: 'the 500 ms allowed',
    theirs: () => 500,
    end: async () => (await opened)?.close(),
  },
] satisfies Benchmark[]
