import { spawn } from 'node:child_process'
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { type Cdp, connectCdp } from './cdp'
import { attachToPage, type PageSession } from './page-session'
import { withUtf8Locale } from './utf8-locale'

export interface LaunchOptions {
  browser: string
  userData: string
  address: string
  width: number
  height: number
  headless: boolean
  /** Lets tests steer the page through a port. Any local process could, so never for people's use. */
  testPort: boolean
}

export interface Browser {
  cdp: Cdp
  /** Its version number. */
  version: string
  /** The one page of its window. */
  page: Promise<PageSession>
  kill(): void
  /** Resolves when the process has ended. */
  ended: Promise<void>
}

const TRIES = 5
const AGAIN_MS = 300

/** Opens a window of its own on `address`, with a profile that belongs to the application. */
export async function launchBrowser(options: LaunchOptions): Promise<Browser> {
  const profile = join(options.userData, 'browser')
  const log = join(profile, 'messages.log')
  preparePreferences(profile)
  for (let tries = 1; ; tries++) {
    const browser = start(profile, log, options)
    // Asked at once, for a browser that starts is slow to answer.
    const page = attachToPage(browser)
    page.catch(() => {})
    // One that hangs wouldn't notice our end.
    process.once('exit', browser.kill)
    try {
      const { product } = await browser.cdp.send('Browser.getVersion')
      return { ...browser, version: product.split('/').at(-1), page }
    } catch {
      // While the browser of a killed back end is still ending, a new one hands over to it and leaves.
      if (tries === TRIES) throw new Error(`${options.browser} did not start.\n${lastLines(log)}`)
      await pause(AGAIN_MS)
    } finally {
      process.off('exit', browser.kill)
    }
  }
}

function start(profile: string, logFile: string, options: LaunchOptions) {
  const log = openSync(logFile, 'w')
  const child = spawn(options.browser, flags(profile, options), {
    stdio: ['ignore', log, log, 'pipe', 'pipe'],
    // Ctrl+C in the terminal reaches the back end alone, which then closes the browser in good order.
    detached: process.platform !== 'win32',
    // Without a locale that is installed it hangs as images open. Dark from the first moment, also before the page paints.
    env: { ...withUtf8Locale(process.env), GTK_THEME: 'Adwaita:dark' },
  })
  closeSync(log)
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', () => resolve())
  })
  const cdp = connectCdp(child.stdio[3] as Writable, child.stdio[4] as Readable)
  return { cdp, ended, kill: () => void child.kill('SIGKILL') }
}

function flags(profile: string, { address, width, height, headless, testPort }: LaunchOptions): string[] {
  return [
    `--user-data-dir=${profile}`,
    `--app=${address}`,
    '--remote-debugging-pipe',
    `--window-size=${width},${height}`,
    '--class=Lumacrest',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-default-apps',
    '--disable-domain-reliability',
    '--disable-breakpad',
    '--no-pings',
    '--password-store=basic',
    '--no-proxy-server',
    '--hide-crash-restore-bubble',
    // Virtual machines and remote desktops have no WebGL without it.
    '--enable-unsafe-swiftshader',
    '--disable-features=Translate,MediaRouter,GlobalMediaControls',
    ...rootFlags(),
    ...(headless ? ['--headless=new'] : []),
    ...(testPort ? ['--remote-debugging-port=0'] : []),
  ]
}

/** A browser refuses to run as root with its sandbox; the second flag removes the warning about that. */
export function rootFlags(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
}

function preparePreferences(profile: string): void {
  const folder = join(profile, 'Default')
  const file = join(folder, 'Preferences')
  if (existsSync(file)) return
  mkdirSync(folder, { recursive: true })
  const preferences = {
    browser: { theme: { color_scheme2: 2 }, enable_spellchecking: false },
    translate: { enabled: false },
    credentials_enable_service: false,
    profile: { password_manager_enabled: false },
    autofill: { profile_enabled: false },
  }
  writeFileSync(file, JSON.stringify(preferences))
}

function lastLines(file: string): string {
  return readFileSync(file, 'utf8').trimEnd().split('\n').slice(-5).join('\n')
}
