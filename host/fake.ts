/*
 * Plays the host without a browser or a system: windows, dialogs, menus and handlers are plain
 * objects, and only the folders made on demand touch the disk. Code under test registers its
 * listeners and handlers as on any host; the test then fires them with calls such as `request`,
 * `choose` or `quit`, and reads what was recorded in `sent`, `asked` and `opened`. All windows
 * share the list of open ones, the focus and the running state, which decide when closing and
 * quitting are reported.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type {
  Host,
  HostFacts,
  MenuItem,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
  Sender,
  Win,
  WindowEvents,
  WindowOptions,
} from './host'
import { listeners, windowEvents } from './listeners'

type Folder = Parameters<Host['folder']>[0]

export interface FakeHostOptions {
  facts?: Partial<HostFacts>
  /** Folders by kind; an error is thrown when its folder is asked for. The others are made when needed. */
  folders?: Partial<Record<Folder, string | Error>>
  /** False when another instance holds the lock. */
  first?: boolean
  /** False when the system keeps no secrets. */
  keepsSecrets?: boolean
  /** True when `becomeReady` and the windows' `finishLoading` are called by the test. */
  manual?: boolean
}

export type Asked =
  | { kind: 'message'; parent: Win | null; options: MessageBoxOptions }
  | { kind: 'open'; parent: Win | null; options: OpenDialogOptions }
  | { kind: 'save'; parent: Win | null; options: SaveDialogOptions }

export interface FakeWindow extends Win {
  options: WindowOptions
  /** What `load` was given last. */
  address: string
  devTools: boolean
  finishLoading(): void
  minimise(): void
  /** Closes the window as its user would. */
  close(): void
  /**
   * Fires the window's listeners for an event directly, without changing any state such as
   * `loading` or the focus.
   */
  happen<E extends keyof WindowEvents>(event: E, ...details: WindowEvents[E]): void
}

/** The host in memory, and what a test needs to play the user, the page and the system. */
export interface FakeHost extends Host {
  windows(): FakeWindow[]
  createWindow(options: WindowOptions): FakeWindow
  becomeReady(): void

  /** Sends a request as the first window's page would. */
  request(channel: string, args?: unknown[], sender?: Partial<Sender>): Promise<unknown>
  channels(): string[]
  /** Everything that was sent to pages, in order. */
  sent: { channel: string; payload: unknown }[]

  menu: MenuItem[]
  aboutPanel: Record<string, string>
  userModelId: string
  /** Chooses a menu item by its labels, from the outermost inwards. */
  choose(...labels: string[]): void

  /** Every dialog that was shown, in order. */
  asked: Asked[]
  /** How dialogs are answered. Until a test says otherwise, each is cancelled. */
  answer: {
    message(options: MessageBoxOptions): number | Promise<number>
    open(options: OpenDialogOptions): string[] | Promise<string[]>
    save(options: SaveDialogOptions): string | null | Promise<string | null>
  }

  /** What was handed to the system; `openPath` answers `pathError`. */
  opened: { addresses: string[]; paths: string[]; revealed: string[] }
  pathError: string

  startAgain(): void
  activate(): void
  /** False once the application has quit. */
  running(): boolean

  /** Whether the guards let a page do this. */
  allows(what: 'windowOpen' | 'navigate' | 'redirect' | 'attachGuest', url?: string): boolean
  /** Whether a page gets this browser permission: when it asks for it, and when it only checks. */
  permits(name: string): { request: boolean; check: boolean }
  responseHeaders(headers: Record<string, string[]>): Record<string, string[]>
}

export function createFakeHost(options: FakeHostOptions = {}): FakeHost {
  const secondInstance = listeners()
  const allWindowsClosed = listeners()
  const activated = listeners()
  const quitRequest = listeners<[cancel: () => void]>()
  const handlers = new Map<string, Parameters<Host['handle']>[1]>()
  // Each listener answers whether the page may go on; `allows` asks them all.
  const guards = {
    windowOpen: listeners<[url: string], boolean>(),
    navigate: listeners<[url: string], boolean>(),
    redirect: listeners<[url: string], boolean>(),
    attachGuest: listeners<[url: string], boolean>(),
  }
  const pageCreated = listeners<Parameters<Parameters<Host['onPageCreated']>[0]>>()
  // The given facts are spread last and so win over these defaults. `pageOrigin` is also the
  // address from which `request` appears to come.
  const facts: HostFacts = {
    appVersion: '1.0.0',
    hostName: 'Fake',
    hostVersion: '1.0.0',
    runtimeVersion: process.versions.node,
    webEngineVersion: '0.0.0',
    platform: process.platform,
    arch: process.arch,
    packaged: true,
    locale: 'pt-BR',
    execPath: process.execPath,
    pageOrigin: 'http://127.0.0.1:20000',
    ...options.facts,
  }

  let temporary = ''
  // Until the application sets its own, headers pass unchanged and every permission is granted, so
  // a test can tell whether it has set them.
  let filter: Parameters<Host['filterResponseHeaders']>[0] = (headers) => headers
  let permission = { request: (_: string) => true, check: (_: string) => true }
  let open: FakeWindow[] = []
  let focused: FakeWindow | null = null
  let running = true
  let becomeReady = () => {}
  // The promise runs its function at once, so `becomeReady` is already the real one when it is
  // called below.
  const ready = new Promise<void>((resolve) => {
    becomeReady = resolve
  })
  if (!options.manual) becomeReady()

  function createWindow(windowOptions: WindowOptions): FakeWindow {
    const events = windowEvents()
    let destroyed = false
    let minimised = false
    let loading = false
    const window: FakeWindow = {
      options: windowOptions,
      address: '',
      devTools: false,
      restore: () => {
        minimised = false
      },
      show: () => {},
      focus: () => {
        focused = window
      },
      // A minimised window loses the focus, and restoring doesn't bring it back: that takes a call
      // of `focus`.
      minimise: () => {
        minimised = true
        if (focused === window) focused = null
      },
      minimised: () => minimised,
      destroyed: () => destroyed,
      loading: () => loading,
      async load(urlOrFile) {
        window.address = urlOrFile
        loading = true
        // Finishing waits for a later turn, so a caller that doesn't await `load` sees `loading`
        // as true and can still add listeners that hear the events. In manual mode `load` resolves
        // while the window is still loading.
        await null
        if (!options.manual) window.finishLoading()
      },
      finishLoading() {
        // Cleared before the events, so that their listeners find the window loaded.
        loading = false
        window.happen('ready-to-show')
        window.happen('load-finished')
      },
      openDevTools: () => {
        window.devTools = true
      },
      send(channel, payload) {
        // The clone records the payload as it was when sent, whatever the sender changes later,
        // and throws for what can't be cloned, such as a function.
        host.sent.push({ channel, payload: structuredClone(payload) })
      },
      on(event, listener) {
        events[event].add(listener)
      },
      happen(event, ...details) {
        events[event].call(...details)
      },
      close() {
        // A second close does nothing, so `closed` is reported once.
        if (destroyed) return
        destroyed = true
        open = open.filter((other) => other !== window)
        if (focused === window) focused = null
        window.happen('closed')
        // Checked after the `closed` listeners, so a window that one of them opens prevents the
        // report. While the application quits, `running` is false and nothing is reported.
        if (running && open.length === 0) allWindowsClosed.call()
      },
    }
    open.push(window)
    focused = window
    // Comes before the window is returned, so the guards are in place before anybody can load a
    // page into it.
    pageCreated.call({
      onWindowOpen: guards.windowOpen.add,
      onNavigate: guards.navigate.add,
      onRedirect: guards.redirect.add,
      // This guard is asked without an address, while the shared list passes one.
      onAttachGuest: (listener) => guards.attachGuest.add(() => listener()),
    })
    return window
  }

  const host: FakeHost = {
    lock: async () => options.first !== false,
    onSecondInstance: secondInstance.add,
    ready,
    becomeReady,
    quit() {
      // One listener that calls cancel is enough to keep the application running, though the
      // others are still asked.
      let cancelled = false
      quitRequest.call(() => {
        cancelled = true
      })
      if (cancelled || !running) return
      // Has to be set before the windows close, or the last of them would report that all are
      // closed, as if the user had done it.
      running = false
      for (const window of [...open]) window.close()
    },
    onQuitRequest: quitRequest.add,
    onAllWindowsClosed: allWindowsClosed.add,
    onActivate: activated.add,
    setAppUserModelId: (id) => {
      host.userModelId = id
    },
    startAgain: secondInstance.call,
    activate: activated.call,
    running: () => running,

    facts: () => ({ ...facts }),
    folder(kind) {
      // A given folder is returned as it is and not created. An error stands for a system that
      // doesn't have the folder.
      const given = options.folders?.[kind]
      if (given instanceof Error) throw given
      if (given !== undefined) return given
      // Made at the first need and then kept, so all kinds lie side by side in one folder and
      // asking again gives the same path.
      temporary ||= mkdtempSync(join(tmpdir(), 'lumacrest-'))
      const folder = join(temporary, kind)
      mkdirSync(folder, { recursive: true })
      return folder
    },

    onPageCreated: pageCreated.add,
    filterResponseHeaders: (next) => {
      filter = next
    },
    onPermission: (request, check) => {
      permission = { request, check }
    },
    // With no guard registered the list of answers is empty, and `every` then allows the action.
    allows: (what, url = '') => guards[what].call(url).every(Boolean),
    permits: (name) => ({ request: permission.request(name), check: permission.check(name) }),
    responseHeaders: (headers) => filter(headers),

    createWindow,
    // A copy, so that a test can close windows while it goes through them.
    windows: () => [...open],
    focused: () => focused,

    menu: [],
    aboutPanel: {},
    userModelId: '',
    setMenu: (template) => {
      host.menu = template
    },
    setAboutPanel: (fields) => {
      host.aboutPanel = fields
    },
    choose(...labels) {
      let items = host.menu
      // For a submenu "File" with an item "Open", choose('File', 'Open') goes one level in at
      // depth 0 and clicks at depth 1, the last label. An unknown label throws, so a test can't
      // pass by choosing nothing.
      for (const [depth, label] of labels.entries()) {
        const item = items.find((other) => 'label' in other && other.label === label)
        if (!item || item.type === 'separator') throw new Error(`No menu item "${label}"`)
        if (item.type === 'submenu') items = item.items
        else if (depth === labels.length - 1) item.role === 'quit' ? host.quit() : item.click?.()
      }
    },

    asked: [],
    answer: { message: ({ cancelId }) => cancelId ?? 0, open: () => [], save: () => null },
    async messageBox(parent, messageOptions) {
      // Recorded before the answer is asked for, so an answer that is still pending, or that
      // throws, leaves its trace. `host.answer` is read at each call, and a test may replace it at
      // any time.
      host.asked.push({ kind: 'message', parent, options: messageOptions })
      return host.answer.message(messageOptions)
    },
    async openDialog(parent, openOptions) {
      host.asked.push({ kind: 'open', parent, options: openOptions })
      return host.answer.open(openOptions)
    },
    async saveDialog(parent, saveOptions) {
      host.asked.push({ kind: 'save', parent, options: saveOptions })
      return host.answer.save(saveOptions)
    },

    opened: { addresses: [], paths: [], revealed: [] },
    pathError: '',
    async openExternal(url) {
      host.opened.addresses.push(url)
    },
    async openPath(path) {
      host.opened.paths.push(path)
      return host.pathError
    },
    reveal: (path) => {
      host.opened.revealed.push(path)
    },

    handle(channel, handler) {
      // Registering twice would otherwise silently replace the first handler. `removeHandler`
      // frees the channel again.
      if (handlers.has(channel)) throw new Error(`"${channel}" already has a handler`)
      handlers.set(channel, handler)
    },
    removeHandler: (channel) => {
      handlers.delete(channel)
    },
    channels: () => [...handlers.keys()],
    async request(channel, args = [], sender = {}) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler for "${channel}"`)
      // The window opened first among those still open, or null when there is none. A test can put
      // another window or address in `sender`, which is spread last.
      const window = open[0] ?? null
      const from = { window, url: `${facts.pageOrigin}/`, ...sender }
      // Arguments and answer are both cloned, so page and handler never share an object, and a
      // value that can't be cloned makes the request fail.
      return structuredClone(await handler(from, structuredClone(args)))
    },
    sent: [],

    secrets: {
      available: () => options.keepsSecrets !== false,
      protect(text) {
        if (options.keepsSecrets === false) throw new Error('The system keeps no secrets')
        // Applying the same XOR twice gives the byte back: "A" is 0x41, stored as 0x1b, and 0x1b ^
        // 0x5a is 0x41 again. A test can thus see that the stored bytes differ from the text.
        return Buffer.from(text).map((byte) => byte ^ 0x5a)
      },
      // Buffer.from around the mapped bytes makes toString decode them as text, which a plain
      // Uint8Array wouldn't do.
      restore: (bytes) => Buffer.from(bytes.map((byte) => byte ^ 0x5a)).toString(),
    },
  }
  return host
}
