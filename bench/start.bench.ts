/*
 * Compares how long the application and a bare browser take from their launch to the first
 * contentful paint. Both sides go through `firstPaint`, which attaches to the page over its
 * debugging address and asks the page itself when it painted. Each run launches afresh and cleans
 * up in `finally`, also when the measurement fails.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '../host/browser'
import { launchBrowser } from '../host/launch'
import { debugAddress, launch, removeProfile } from '../tools/launch'
import { attachToPage } from '../tools/request/page'
import type { Benchmark } from './frame'

const PAINTED = `performance.getEntriesByName('first-contentful-paint').length > 0`
/**
 * timeOrigin plus startTime gives milliseconds since the epoch, so a start noted with Date.now()
 * in Node can be subtracted from it.
 */
const PAINTED_AT = `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime`

async function firstPaint(address: string, isReady: string): Promise<number> {
  const page = await attachToPage(address, isReady)
  return (await page.evaluate(PAINTED_AT)) as number
}

async function application(): Promise<number> {
  // Node reads certificates that this computer adds before anything of ours.
  const app = await launch({ NODE_EXTRA_CA_CERTS: '' })
  // The await has to stay inside the try: a bare promise would let `finally` close the application
  // before it has painted.
  try {
    // The empty page that the window shows at once does not count.
    return (await firstPaint(app.debugAddress, `location.pathname !== '/boot' && ${PAINTED}`)) - app.startedAt
  } finally {
    await app.close()
  }
}

async function bareBrowser(): Promise<number> {
  const userData = mkdtempSync(join(tmpdir(), 'bare-browser-'))
  const startedAt = Date.now()
  const browser = await launchBrowser({
    browser: findBrowser()!,
    userData,
    address: 'data:text/html,.',
    width: 1440,
    height: 900,
    headless: true,
    testPort: true,
  })
  try {
    return (await firstPaint(await debugAddress(userData), PAINTED)) - startedAt
  } finally {
    browser.kill()
    // The profile may go only after the process has ended, since a browser that still runs can
    // write to it.
    await browser.ended
    await removeProfile(userData)
  }
}

export default [
  {
    name: 'start, to the first paint',
    ours: application,
    beside: 'the bare browser with an empty window',
    theirs: bareBrowser,
  },
] satisfies Benchmark[]
