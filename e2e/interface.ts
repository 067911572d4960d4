import { chromium, type Page } from 'playwright-core'
import { inject } from 'vitest'
import { findBrowser } from '../host/browser'
import { ACTION_LIMIT_MS } from './app'

export interface Interface {
  /** The interface in a plain browser; the address's query tells its made-up back end what to answer. */
  open(address?: string, size?: { width: number; height: number }): Promise<Page>
  close(): Promise<void>
}

/** For what needs no real back end: quicker than the whole application, and refusals come on demand. */
export async function startInterface(): Promise<Interface> {
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    // As the application's own window is started.
    args: ['--enable-unsafe-swiftshader', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
  })
  const context = await browser.newContext()
  context.setDefaultTimeout(ACTION_LIMIT_MS)
  return {
    async open(address = '', size = { width: 1440, height: 900 }) {
      const page = await context.newPage()
      await page.setViewportSize(size)
      await page.goto(`${inject('interfaceAddress')}${address}`)
      await page.locator('.shell, .login, .first-start, .kit-page').waitFor()
      return page
    },
    close: () => browser.close(),
  }
}
