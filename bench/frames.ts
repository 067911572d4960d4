import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Keyboard, type Mouse, type Page } from 'playwright-core'
import { type App, openApp } from '../e2e/app'
import { findBrowser } from '../host/browser'
import { launchBrowser } from '../host/launch'
import { debugAddress, removeProfile } from '../tools/launch'
import type { Benchmark } from './frame'

const DISPLAY_FRAME_MS = 1000 / 60

export interface Gesture {
  /** Like "Panning a picture of 12 megapixels". */
  name: string
  /** Brings the application to where the gesture begins, with what it acts on drawn and focused. */
  prepare(app: App): Promise<unknown>
  /** Only by pointer and keys, as an empty page gets the same ones. */
  play(hands: { mouse: Mouse; keyboard: Keyboard }): Promise<unknown>
  /** Of the application. */
  environment?: Record<string, string>
  /** The application in another state, in place of an empty page. */
  beside?: { name: string; prepare(app: App): Promise<unknown> }
}

/**
 * How many of a hundred display frames a gesture misses in the application's own window, beside the same gesture
 * over an empty page, or in another state of the application.
 */
export function framesMissed({ name, prepare, play, environment, beside }: Gesture): Benchmark {
  let opened: Promise<{ app: App; other: OtherWindow }> | undefined
  const openOther = async () => {
    if (!beside) return openOtherWindow()
    const other = await openApp()
    await beside.prepare(other)
    return other
  }
  const open = async () => {
    const [app, other] = await Promise.all([openApp({ environment }), openOther()])
    await prepare(app)
    return { app, other }
  }
  const missedIn = async (which: 'app' | 'other') => {
    opened ??= open()
    const { page } = (await opened)[which]
    return missedDuring(page, () => play(page))
  }
  return {
    name,
    ours: () => missedIn('app'),
    beside: beside?.name ?? 'the same over an empty page',
    theirs: () => missedIn('other'),
    unit: '% of frames missed',
    async end() {
      for (const { close } of Object.values((await opened) ?? {})) await close()
    },
  }
}

export interface OtherWindow {
  page: Page
  close(): Promise<void>
}

/** A browser of its own, started as the application's is, which closes every page that it doesn't know. */
export async function openOtherWindow(): Promise<OtherWindow> {
  const userData = mkdtempSync(join(tmpdir(), 'empty-window-'))
  const { kill, ended } = await launchBrowser({
    browser: findBrowser()!,
    userData,
    address: 'data:text/html,.',
    width: 1440,
    height: 900,
    headless: true,
    testPort: true,
  })
  const browser = await chromium.connectOverCDP(await debugAddress(userData))
  const close = async () => {
    await browser.close()
    kill()
    await ended
    await removeProfile(userData)
  }
  return { page: browser.contexts()[0]!.pages()[0]!, close }
}

/** A frame that the compositor is late with keeps the page from beginning its next one, so both kinds count. */
async function missedDuring(page: Page, work: () => Promise<unknown>): Promise<number> {
  const frames = await framesDuring(page, work)
  const due = Math.round((frames.at(-1)! - frames[0]!) / DISPLAY_FRAME_MS)
  return (100 * Math.max(0, due + 1 - frames.length)) / due
}

/** When each display frame began, in milliseconds. */
export async function framesDuring(page: Page, work: () => Promise<unknown>): Promise<number[]> {
  await page.evaluate(COUNT)
  await work()
  return page.evaluate<number[]>(STOP)
}

const COUNT = `{
  const frames = []
  const next = (time) => {
    frames.push(time)
    request = requestAnimationFrame(next)
  }
  let request = requestAnimationFrame(next)
  globalThis.stopCounting = () => {
    cancelAnimationFrame(request)
    return frames
  }
}`
const STOP = 'stopCounting()'
