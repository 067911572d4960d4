import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from './browser'
import { CannotOpen } from './cannot-open'
import type { HostTexts } from './dialog-data'
import { createDialogs } from './dialogs'
import type { Host, HostFacts, MenuItem, Win } from './host'
import { listeners } from './listeners'
import { takeLock } from './lock'
import { describeMenu } from './menu'
import { prepareProfile } from './profile'
import { isUnlocking, noSecrets, openSecrets } from './secrets'
import { type PageServer, startServer } from './server'
import { openExternal, openPath, reveal } from './shell'
import { applicationDataFolder, documentsFolder, systemLocale } from './system-folders'
import { AppWindow, type WindowContext } from './window'

export interface HostOptions {
  /** Names the window and the folder of the user's data. */
  name: string
  version: string
  packaged: boolean
  /** Where the application lies, what it brings along, and the user's data if not in the usual place. */
  folders: { app: string; resources: string; userData?: string | null }
  /** Of the window until its page paints. */
  backgroundColor: string
  texts(): Promise<HostTexts>
  /** Values that the page's own code finds in `globalThis`. */
  pageGlobals?: Record<string, string>
  /** Which pictures on disk the page may show. */
  mayShowPicture(path: string): Promise<boolean>
  /** No window on the screen, nor any of other programs; the page runs all the same. */
  headless?: boolean
  /** Opens a port through which tests steer the page; it stands in `browser/DevToolsActivePort`. */
  testPort?: boolean
  /** What file and folder dialogs answer when there is nobody to ask. */
  choose?: string | null
}

export interface RealHost extends Host {
  /** What the window shows, as a PNG file. */
  screenshot(): Promise<Uint8Array>
}

/** The host with a real window: an installed browser, steered through a pipe. */
export function createHost(options: HostOptions): RealHost {
  const { headless = false, choose } = options
  const userData = options.folders.userData || applicationDataFolder(options.name)
  const secondInstance = listeners()
  const allWindowsClosed = listeners()
  const quitRequest = listeners<[cancel: () => void]>()
  const pageCreated = listeners<Parameters<Parameters<Host['onPageCreated']>[0]>>()
  const handlers = new Map<string, Parameters<Host['handle']>[1]>()
  const dialogs = createDialogs({ headless, texts: options.texts, startFolder: documentsFolder })

  let server: PageServer | null = null
  let secrets = noSecrets
  let webEngineVersion = ''
  let filter: Parameters<Host['filterResponseHeaders']>[0] = (headers) => headers
  let permission = { request: (_name: string) => false, check: (_name: string) => false }
  let guards = createGuards()
  let menu = describeMenu([], process.platform)
  let about: Record<string, string> = {}
  /** Opened at the start, before anybody has asked for it. */
  let early: AppWindow | null = null
  let window: AppWindow | null = null
  /** True from the first request to quit on, which may be put off but not taken back. */
  let ending = false
  let quitting = false

  let resolveReady = (_: Promise<void>): void => {}
  const ready = new Promise<void>((resolve) => {
    resolveReady = resolve
  })
  // It may fail before anybody waits for it.
  ready.catch(() => {})

  let locked: Promise<boolean> | null = null

  async function lock(): Promise<boolean> {
    try {
      prepareProfile(userData)
      if (!(await takeLock(userData, showAgain))) return false
    } catch (cause) {
      throw new CannotOpen('noProfile', { cause })
    }
    const opening = openEarly()
    resolveReady(opening.then(waitForBrowser))
    // Until the browser's process is there, anything else would hold it up.
    await opening.catch(() => {})
    return true
  }

  /** For whoever starts the application again. While it ends they wait, and then open a window of their own. */
  async function showAgain(): Promise<void> {
    if (window?.closing()) await window.gone
    if (ending) await new Promise(() => {})
    secondInstance.call()
    if (window && !(await window.stays())) await showAgain()
  }

  async function openEarly(): Promise<AppWindow> {
    const browser = findBrowser()
    if (!browser) throw new CannotOpen('noBrowser')
    const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY
    if (process.platform === 'linux' && !hasDisplay && !headless) throw new CannotOpen('noDisplay')

    server = await startServer({
      userData,
      boot: { title: options.name, background: options.backgroundColor },
      filterHeaders: (headers) => filter(headers),
      mayShowPicture: options.mayShowPicture,
      connect: (socket) => window?.connect(socket),
    })
    early = openWindow(browser, server)
    return early
  }

  async function waitForBrowser(opened: AppWindow): Promise<void> {
    // The system would ask for the keyring's password where nobody can see it.
    const kept = headless ? noSecrets : openSecrets(options.name)
    webEngineVersion = await opened.version
    secrets = await kept
  }

  function openWindow(browser: string, { origin, secret, serve }: PageServer): AppWindow {
    const globals = `Object.assign(globalThis, ${JSON.stringify(options.pageGlobals ?? {})});`
    const script = globals + readFileSync(join(options.folders.app, 'dist', 'page', 'host.js'), 'utf8')
    const context: WindowContext = {
      launch: { browser, userData, headless, testPort: options.testPort ?? false },
      guard: { origin, secret, script, allows: (what, address) => allows(what, address, origin) },
      permissions: (names) => names.filter(permission.check),
      serve,
      answer: (channel, value) => answer(opened, channel, value),
      event: (name, payload) => hear(name, payload),
      connected: () => opened.send('host:menu', menu.items),
      closed() {
        // One that never opened says so through `ready`.
        const wasOpen = opened === window || (opened === early && webEngineVersion !== '')
        if (opened === early) early = null
        if (opened === window) window = null
        if (wasOpen && !quitting) allWindowsClosed.call()
      },
    }
    const opened = new AppWindow(context)
    return opened
  }

  function allows(what: keyof typeof guards, address: string, origin: string): boolean {
    const answers = guards[what].call(address)
    return answers.length > 0 ? answers.every(Boolean) : address.startsWith(`${origin}/`)
  }

  function answer(from: AppWindow, channel: string, value: unknown): unknown {
    if (channel.startsWith('host:')) return dialogs.answer(channel, value)
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler for "${channel}"`)
    return handler({ window: from, url: `${server!.origin}/` }, value as unknown[])
  }

  function hear(name: string, payload: unknown): void {
    if (name === 'host:navigate') guards.navigate.call(payload as string)
    else if (name === 'host:open-window') guards.windowOpen.call(payload as string)
    else if (name === 'host:choose') chooseItem(payload as string)
    // Asked for in vain: the page's own headers leave nothing to decide.
    else if (name === 'host:refused') permission.request(payload as string)
  }

  function chooseItem(id: string): void {
    const item = menu.actions.get(id)
    if (!item || item.enabled === false) return
    if (item.role === 'quit') void quitIfAllowed()
    else if (item.role === 'close') void window?.closeIfAllowed()
    else if (item.role === 'about') void showAbout()
    else if (item.role) window?.perform(item.role)
    else item.click?.()
  }

  async function showAbout(): Promise<void> {
    const detail = Object.values(about).join('\n')
    await messageBox(window, { type: 'info', message: options.name, detail, buttons: ['OK'] })
  }

  async function messageBox(parent: Win | null, asked: Parameters<Host['messageBox']>[1]): Promise<number> {
    return dialogs.message(windowFor(parent), asked)
  }

  /** There is only one; a dialog without a parent belongs to it all the same. */
  function windowFor(parent: Win | null): AppWindow {
    const found = parent instanceof AppWindow ? parent : window
    if (!found) throw new Error('No window is open to show a dialog in')
    return found
  }

  async function quitIfAllowed(): Promise<void> {
    if (!window || (await window.mayLeave('quit'))) quit()
  }

  /** Asks nobody: a signal of the system, or an application without a window, has nobody to wait for. */
  function quit(): void {
    let cancelled = false
    if (quitting) return
    ending = true
    quitRequest.call(() => {
      cancelled = true
    })
    if (!cancelled) void leave()
  }

  async function leave(): Promise<void> {
    quitting = true
    await Promise.all([window?.close(), early?.close()])
    server?.close()
    // An exit would wait until somebody answers the keyring, and every later start for the exit.
    if (isUnlocking()) process.kill(process.pid, 'SIGKILL')
    process.exit()
  }

  let interrupted = false
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      if (interrupted) process.exit(1)
      interrupted = true
      quit()
    })
  }

  const facts: Omit<HostFacts, 'webEngineVersion' | 'pageOrigin'> = {
    appVersion: options.version,
    hostName: 'Lumacrest Host',
    hostVersion: options.version,
    runtimeVersion: process.versions.node,
    platform: process.platform,
    arch: process.arch,
    packaged: options.packaged,
    locale: systemLocale(),
    execPath: process.execPath,
  }

  return {
    lock: () => {
      locked ??= lock()
      return locked
    },
    onSecondInstance: secondInstance.add,
    ready,
    quit,
    onQuitRequest: quitRequest.add,
    onAllWindowsClosed: allWindowsClosed.add,
    // Only macOS activates an application without a window, and there the browser is that application.
    onActivate: () => {},
    // On Windows the task bar knows the window as its browser's, whatever it is called.
    setAppUserModelId: () => {},

    facts: () => ({ ...facts, webEngineVersion, pageOrigin: server?.origin ?? '' }),
    folder(kind) {
      if (kind === 'userData') return userData
      return kind === 'documents' ? documentsFolder() : options.folders[kind]
    },

    onPageCreated: pageCreated.add,
    filterResponseHeaders: (next) => {
      filter = next
    },
    onPermission: (request, check) => {
      permission = { request, check }
    },

    createWindow(windowOptions) {
      if (window) throw new Error('The application has one window')
      window = early ?? openWindow(findBrowser()!, server!)
      early = null
      void window.adopt(windowOptions)
      guards = createGuards()
      pageCreated.call({
        onWindowOpen: guards.windowOpen.add,
        onNavigate: guards.navigate.add,
        onRedirect: guards.redirect.add,
        // The browser has no embedded pages beside frames, which the content policy forbids.
        onAttachGuest: () => {},
      })
      return window
    },
    windows: () => (window ? [window] : []),
    focused: () => (window?.focused() ? window : null),

    setMenu(template: MenuItem[]) {
      menu = describeMenu(template, process.platform)
      window?.send('host:menu', menu.items)
    },
    setAboutPanel: (fields) => {
      about = fields
    },
    messageBox,
    async openDialog(parent, asked) {
      return choose ? [choose] : dialogs.open(windowFor(parent), asked)
    },
    async saveDialog(parent, asked) {
      return choose || dialogs.save(windowFor(parent), asked)
    },

    async openExternal(url) {
      if (!headless) await openExternal(url)
    },
    openPath: async (path) => (headless && existsSync(path) ? '' : openPath(path)),
    reveal(path) {
      if (!headless) void reveal(path)
    },

    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`"${channel}" already has a handler`)
      handlers.set(channel, handler)
    },
    removeHandler: (channel) => {
      handlers.delete(channel)
    },
    secrets: {
      available: () => secrets.available(),
      protect: (text) => secrets.protect(text),
      restore: (bytes) => secrets.restore(bytes),
    },
    screenshot: () => windowFor(null).screenshot(),
  }
}

function createGuards() {
  return {
    windowOpen: listeners<[address: string], boolean>(),
    navigate: listeners<[address: string], boolean>(),
    redirect: listeners<[address: string], boolean>(),
  }
}
