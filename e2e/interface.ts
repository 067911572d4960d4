import { type Browser, chromium, type Page } from 'playwright-core'
import { createServer, type ViteDevServer } from 'vite'
import { findBrowser } from '../host/browser'

export interface Interface {
  /** The interface in a plain browser; the address's query tells its made-up back end what to answer. */
  open(address?: string, size?: { width: number; height: number }): Promise<Page>
  close(): Promise<void>
}

/** For what needs no real back end: quicker than the whole application, and refusals come on demand. */
export async function startInterface(): Promise<Interface> {
  const server: ViteDevServer = await createServer({ server: { port: 0 }, logLevel: 'error' })
  await server.listen()
  const browser: Browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  const context = await browser.newContext() // one for all, with the modules it has fetched
  return {
    async open(address = '', size = { width: 1440, height: 900 }) {
      const page = await context.newPage()
      await page.setViewportSize(size)
      await page.goto(`${server.resolvedUrls!.local[0]}${address}`)
      await page.locator('.shell, .login, .kit-page').waitFor()
      return page
    },
    async close() {
      await browser.close()
      await server.close()
    },
  }
}
