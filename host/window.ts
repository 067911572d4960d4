import { access } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { Calls } from './calls'
import { grantPermissions, guardPage, type PageGuard, raiseFence } from './guard-page'
import type { MenuRole, OpenDialogOptions, Win, WindowEvents, WindowOptions } from './host'
import { type Browser, type LaunchOptions, launchBrowser } from './launch'
import type { PageEnding } from './leave-data'
import { windowEvents } from './listeners'
import type { PageSession } from './page-session'
import { performRole, resize, restore } from './roles'

/** What the window needs of the host around it. */
export interface WindowContext {
  launch: Omit<LaunchOptions, 'address' | 'width' | 'height'>
  guard: PageGuard
  /** Those of the given permissions that the page gets. */
  permissions(names: string[]): string[]
  /** A folder with the interface, or the address of a development server; the window waits for it. */
  serve(source: string): void
  /** A request or an event of the page. */
  answer(channel: string, value: unknown): unknown
  event(name: string, payload: unknown): void
  connected(): void
  closed(): void
}

/** The browser's number for a failure without a number of its own. */
const ERR_FAILED = -2
const FIRST_SIZE = { width: 1440, height: 900 }
/** Longer arrays of the back end must stay as they are once they are handed over. */
const COPY_UP_TO = 2 ** 22
const SAVING_MS = 8000
/** So long after its page has answered, a window that somebody had closed is certainly closing. */
const CLOSED_WITHIN_MS = 500
/** A page that has not said by then what closing would cost hangs. */
const ANSWERING_MS = 8000
const CLOSING_MS = 5000
const ALIVE_EVERY_MS = 5000
const ALIVE_WITHIN_MS = 15_000
/** A page that crashes again so soon would go on doing so. */
const CRASHED_AGAIN_MS = 10_000

/**
 * The application's window: a browser of its own that shows one page. It opens at once, dark and empty, and
 * learns its options and its page later.
 */
export class AppWindow implements Win {
  #options: WindowOptions | null = null
  /** Of the browser. Known as soon as the fence around the page is being built. */
  readonly version: Promise<string>
  /** Resolves when the page is fenced in. */
  readonly opened: Promise<void>
  /** Resolves when the window has closed. */
  readonly gone: Promise<void>

  #context: WindowContext
  #started: Promise<Browser>
  #events = windowEvents()
  #browser: Browser | null = null
  #page: PageSession | null = null
  #socket: WebSocket | null = null
  #calls: Calls | null = null
  #state = { hidden: false, focused: false }
  /** The events that the page listens to. */
  #awaited = new Set<string>()
  #shown = false
  #destroyed = false
  #loading = true
  /** Settled when the page that is loading has loaded or failed. */
  #loaded = deferred()
  #cover: string | null = null
  #crashedAt = Number.NEGATIVE_INFINITY
  #closing = false
  #leaving = false
  #isGone = () => {}
  #reloading = false
  /** Settled while the page is ours to steer. */
  #steered = Promise.resolve()

  constructor(context: WindowContext) {
    this.#context = context
    const { launch, guard, serve } = context
    // What an earlier window showed would come before the page is fenced in.
    serve('')
    this.#started = launchBrowser({ ...launch, ...FIRST_SIZE, address: `${guard.origin}/` })
    this.gone = new Promise((resolve) => {
      this.#isGone = resolve
    })
    this.opened = this.#started.then((browser) => this.#open(browser))
    this.opened.catch(() => this.#end())
    this.version = this.#started.then(({ version, page }) => page.then(() => version))
    this.version.catch(() => {})
  }

  async #open(browser: Browser): Promise<void> {
    this.#browser = browser
    void browser.ended.then(() => this.#end())
    const page = await browser.page
    this.#page = page
    this.#listen(browser, page)
    await guardPage(browser, page, this.#context.guard)
    void this.#watch(page)
  }

  #end(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#calls?.close()
    this.#loaded.reject(new Error('The window was closed'))
    this.#events.closed.call()
    this.#context.closed()
    this.#isGone()
  }

  #listen({ cdp }: Browser, page: PageSession): void {
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.#reloading = false
      this.#beginLoading()
      if (frame.unreachableUrl) this.#failLoading(frame.unreachableUrl)
    })
    // The page only asks when closing would cost something. It is told to stay until that is settled.
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      const accept = this.#closing || this.#reloading
      void page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (!accept) void this.closeIfAllowed()
    })
    cdp.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      if (targetId !== page.target) return
      this.#events['page-gone'].call(status, errorCode)
      const again = performance.now() - this.#crashedAt < CRASHED_AGAIN_MS
      this.#crashedAt = performance.now()
      if (!again) void this.#quietly(() => page.send('Page.reload'))
    })
    // On macOS the browser would live on without a window.
    cdp.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId !== page.target) return
      this.#leaving = true
      void cdp.send('Browser.close').catch(() => {})
    })
  }

  async #watch(page: PageSession): Promise<void> {
    while (!this.#destroyed) {
      const alive = page.evaluate('1').then(
        () => true,
        () => true,
      )
      if (!(await Promise.race([alive, pause(ALIVE_WITHIN_MS, false, { ref: false })]))) {
        this.#events.unresponsive.call()
        this.#steered = this.#letGo(page).catch(() => {})
        await this.#steered
      }
      await pause(ALIVE_EVERY_MS, undefined, { ref: false })
    }
  }

  /** A browser lets people close a page that hangs, but only while nobody steers it. */
  async #letGo(page: PageSession): Promise<void> {
    // Answered when the page is back. The connection of one that was given up breaks.
    const back = Promise.resolve(this.#calls?.request('at-stake')).then(
      () => true,
      () => false,
    )
    await page.letGo(back)
    // There is nothing to fence in before it has been loaded again.
    if (!(await back)) void page.send('Page.reload').catch(() => {})
    await raiseFence(page, this.#context.guard)
  }

  /** Whoever asked for the window says what it should be like. */
  async adopt(options: WindowOptions): Promise<void> {
    this.#options = options
    const { width, height } = options
    if (width === FIRST_SIZE.width && height === FIRST_SIZE.height) return
    await this.opened.catch(() => {})
    await this.#quietly((page) => resize(page, { width, height }))
  }

  /** The page's connection; a new one after every reload. */
  connect(socket: WebSocket): void {
    this.#socket?.terminate()
    this.#socket = socket
    const calls = new Calls({
      copyUpTo: COPY_UP_TO,
      send: (frame) => socket.send(frame),
      answer: (name, value) => this.#context.answer(name, value),
      event: (name, payload) => this.#hear(name, payload),
    })
    this.#calls = calls
    this.#awaited.clear()
    socket.on('message', (data: Buffer, binary) => {
      try {
        calls.receive(binary ? data : data.toString())
      } catch {
        socket.terminate()
      }
    })
    socket.on('close', () => calls.close())
    if (this.#cover) this.cover(this.#cover)
    this.#context.connected()
  }

  #hear(name: string, payload: unknown): void {
    if (name === 'host:loaded') this.#finishLoading()
    else if (name === 'host:awaited') this.#awaited = new Set(payload as string[])
    else if (name === 'host:state') Object.assign(this.#state, payload)
    else if (name === 'host:resized') void this.#keepMinimumSize()
    else this.#context.event(name, payload)
  }

  #beginLoading(): void {
    if (this.#loading) return
    this.#loading = true
    this.#loaded = deferred()
  }

  #failLoading(address: string): void {
    this.#loading = false
    this.#loaded.reject(new Error(`${address} could not be reached`))
    this.#events['load-failed'].call(ERR_FAILED, 'The page could not be reached', address, true)
  }

  #finishLoading(): void {
    this.#loading = false
    this.#loaded.resolve()
    if (!this.#shown) this.#events['ready-to-show'].call()
    this.#shown = true
    this.#events['load-finished'].call()
    // The browser closes a page without asking it as long as nobody has touched it, as after a reload.
    void this.#quietly((page) => page.evaluate('0', { userGesture: true }))
  }

  /** The system lets people make the window smaller; it is put back when they let go. */
  async #keepMinimumSize(): Promise<void> {
    const { minWidth = 0, minHeight = 0 } = this.#options ?? {}
    await this.#quietly(async (page) => {
      const { windowState, width, height } = (await page.send('Browser.getWindowForTarget')).bounds
      if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return
      await resize(page, { width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
    })
  }

  /** Asks for something that the browser may not be able to do, or not any more. */
  async #quietly(action: (page: PageSession) => Promise<unknown>): Promise<void> {
    await this.#steered
    if (this.#page && !this.#destroyed) await action(this.#page).catch(() => {})
  }

  async load(urlOrFile: string): Promise<void> {
    const isAddress = /^https?:/.test(urlOrFile)
    if (!isAddress) await access(urlOrFile)
    const browser = await this.#started
    const { guard, permissions } = this.#context
    await Promise.all([this.opened, grantPermissions(browser, guard.origin, permissions)])
    this.#beginLoading()
    this.#context.serve(isAddress ? urlOrFile : dirname(urlOrFile))
    await this.#loaded.promise
  }

  /**
   * Lets the page ask the person when the ending would cost something, and answers whether to go on. A page that
   * hangs has no say.
   */
  async mayLeave(ending: PageEnding): Promise<boolean> {
    const calls = this.#calls
    // Without an answer, as when the page has crashed meanwhile, the person asks again.
    return !(await this.#isAtStake(ending)) || calls!.request('may-leave', ending).then(Boolean, () => false)
  }

  #isAtStake(ending: PageEnding): Promise<unknown> {
    const answer = this.#calls?.request('at-stake', ending).catch(() => false)
    return Promise.race([answer, pause(ANSWERING_MS, false, { ref: false })])
  }

  /** Whether nobody has closed it. While its page is busy, a closed window stays open until the page answers again. */
  async stays(): Promise<boolean> {
    await this.#isAtStake('close')
    await pause(CLOSED_WITHIN_MS)
    return !this.#leaving
  }

  /** What closing the window by hand does. */
  async closeIfAllowed(): Promise<void> {
    if (await this.mayLeave('close')) await this.close()
  }

  /** Closes the window once the data that the page is sending has been saved. */
  async close(): Promise<void> {
    this.#leaving = true
    await this.#saved()
    this.#closing = true
    await this.#browser?.cdp.send('Browser.close').catch(() => {})
    const timer = setTimeout(() => this.#browser?.kill(), CLOSING_MS)
    await this.#browser?.ended
    clearTimeout(timer)
  }

  async #saved(): Promise<void> {
    const saved = this.#calls?.request('saved').catch(() => {})
    await Promise.race([saved, pause(SAVING_MS, undefined, { ref: false })])
  }

  restore(): void {
    void this.#quietly(restore)
  }
  show(): void {
    this.focus()
  }
  focus(): void {
    void this.#quietly((page) => page.send('Page.bringToFront'))
  }
  minimised = () => this.#state.hidden
  focused = () => this.#state.focused
  destroyed = () => this.#destroyed
  /** Nothing can keep it any more. */
  closing = () => this.#leaving && !this.#destroyed
  loading = () => this.#loading
  openDevTools(): void {
    this.perform('toggleDevTools')
  }
  perform(role: MenuRole): void {
    void this.#quietly(async (page) => {
      if (role === 'reload' || role === 'forceReload') {
        if (!(await this.mayLeave('reload'))) return
        await this.#saved()
        this.#reloading = true
      }
      await performRole(page, role)
    })
  }

  send(channel: string, payload: unknown): void {
    // Our own may leave before the page has said what it listens to.
    if (channel.startsWith('host:') || this.#awaited.has(channel)) this.#calls?.emit(channel, payload)
  }
  /** Asks the page itself, which answers for instance which button was pressed. */
  async ask<T>(name: string, value: unknown): Promise<T> {
    await this.#loaded.promise
    return (await this.#calls!.request(name, value)) as T
  }
  /** Keeps the page from being used, for the reason given, until it gets null. */
  cover(reason: string | null): void {
    this.#cover = reason
    this.send('host:cover', reason)
  }
  on<E extends keyof WindowEvents>(event: E, listener: (...details: WindowEvents[E]) => void): void {
    this.#events[event].add(listener)
  }

  /** The browser's own dialog for opening files. */
  async pickFiles({ multiple = false, filters = [] }: OpenDialogOptions): Promise<string[]> {
    const endings = filters[0]?.extensions.filter((ending) => ending !== '*').map((ending) => `.${ending}`)
    const id = 'lumacrest-pick'
    const pick = `new Promise((done) => {
      const field = document.createElement('input')
      Object.assign(field, { type: 'file', id: '${id}', hidden: true, multiple: ${multiple} })
      field.accept = ${JSON.stringify(endings?.join() ?? '')}
      field.onchange = field.oncancel = () => done()
      document.body.append(field)
      field.click()
    })`
    await this.#page!.evaluate(pick, { userGesture: true })
    const paths = await this.pathsOfFiles(id)
    await this.#page!.evaluate(`document.getElementById('${id}').remove()`)
    return paths
  }

  /** Where the files of a file field in the page lie; the page itself is not told by the browser. */
  private async pathsOfFiles(fieldId: string): Promise<string[]> {
    const field = `document.getElementById(${JSON.stringify(fieldId)}).files`
    const paths: string[] = []
    const { value: count } = await this.#page!.evaluate(`${field}.length`)
    for (let index = 0; index < count; index++) {
      const { objectId } = await this.#page!.evaluate(`${field}[${index}]`, { returnByValue: false })
      const { path } = await this.#page!.send('DOM.getFileInfo', { objectId })
      if (path) paths.push(path)
    }
    return paths
  }

  async screenshot(): Promise<Buffer> {
    const { data } = await this.#page!.send('Page.captureScreenshot', { format: 'png' })
    return Buffer.from(data, 'base64')
  }
}

function deferred() {
  let resolve = () => {}
  let reject = (_: Error): void => {}
  const promise = new Promise<void>((fulfil, refuse) => {
    resolve = fulfil
    reject = refuse
  })
  promise.catch(() => {})
  return { promise, resolve, reject }
}
