import { setTimeout as pause } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright-core'
import type { Lumacrest } from '../bridge/lumacrest'
import { type Launched, launch } from '../tools/launch'

declare global {
  /** Only in functions that run in the page. */
  var lumacrest: Lumacrest
}

/** Only ends what hangs: a busy machine takes its time. */
export const ACTION_LIMIT_MS = 120_000

export interface App extends Launched {
  /** The application's very window, without a screen. */
  page: Page
}

interface AppOptions {
  signedIn?: boolean
  environment?: Record<string, string>
}

/**
 * Starts the built application on a throw-away profile, signed in unless told otherwise. `close` it at the
 * end.
 */
export async function openApp({ signedIn = true, environment }: AppOptions = {}): Promise<App> {
  const launched = await launch(environment)
  let browser: Browser | undefined
  const close = async () => {
    await browser?.close()
    await launched.close()
  }
  try {
    browser = await chromium.connectOverCDP(launched.debugAddress)
    const [context] = browser.contexts()
    const page = context!.pages()[0] ?? (await context!.waitForEvent('page'))
    page.setDefaultTimeout(ACTION_LIMIT_MS)
    // Asked from here: the page's content policy stops what would wait inside it. Until its start is over,
    // the page changes under the question.
    const ready = 'typeof lumacrest === "object" && document.readyState === "complete"'
    while (!(await page.evaluate(ready).catch(() => false))) await pause(50)
    if (signedIn) {
      const account = { ...launched.account, remember: false }
      const answer = await page.evaluate((request) => lumacrest.auth.login(request), account)
      if (!answer.ok) throw new Error(`Could not sign in: ${answer.error}`)
    }
    return { ...launched, page, close }
  } catch (error) {
    await close()
    throw error
  }
}
