import type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from './dialog-data'

export type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions }

/**
 * Everything the back end asks of the desktop: one interface, implemented for a real window in
 * `real.ts` and in memory in `fake.ts`.
 */
export interface Host {
  /**
   * False when another instance of this profile runs; that one is told. From then on the window opens, so the sooner
   * this is asked the better. Asked again, it answers the same.
   */
  lock(): Promise<boolean>
  onSecondInstance(listener: () => void): void
  ready: Promise<void>

  quit(): void
  /** Called at each request to quit; `cancel` puts it off until the next one. */
  onQuitRequest(listener: (cancel: () => void) => void): void
  onAllWindowsClosed(listener: () => void): void
  onActivate(listener: () => void): void
  setAppUserModelId(id: string): void

  facts(): HostFacts
  /** May throw when the system doesn't know the folder. */
  folder(kind: 'userData' | 'documents' | 'resources' | 'app'): string

  onPageCreated(listener: (page: PageHooks) => void): void
  filterResponseHeaders(filter: (headers: Record<string, string[]>) => Record<string, string[]>): void
  onPermission(request: (name: string) => boolean, check: (name: string) => boolean): void

  createWindow(options: WindowOptions): Win
  windows(): Win[]
  focused(): Win | null

  setMenu(template: MenuItem[]): void
  setAboutPanel(fields: Record<string, string>): void
  messageBox(parent: Win | null, options: MessageBoxOptions): Promise<number>
  /** An empty list when cancelled. */
  openDialog(parent: Win | null, options: OpenDialogOptions): Promise<string[]>
  /** null when cancelled. */
  saveDialog(parent: Win | null, options: SaveDialogOptions): Promise<string | null>

  openExternal(url: string): Promise<void>
  /** Answers the system's error text, empty when all went well. */
  openPath(path: string): Promise<string>
  reveal(path: string): void

  handle(channel: string, handler: (sender: Sender, args: unknown[]) => unknown): void
  removeHandler(channel: string): void

  secrets: {
    /** Synchronous: the key is fetched once, before `ready`. */
    available(): boolean
    protect(text: string): Uint8Array
    restore(bytes: Uint8Array): string
  }
}

export interface HostFacts {
  appVersion: string
  hostName: string
  hostVersion: string
  runtimeVersion: string
  webEngineVersion: string
  platform: NodeJS.Platform
  arch: string
  packaged: boolean
  /** The operating system's language tag. */
  locale: string
  execPath: string
  /** Of the pages that the host serves, like "http://127.0.0.1:20000". Known once the host is ready. */
  pageOrigin: string
}

/** Where a request comes from. */
export interface Sender {
  window: Win | null
  /** Address of the page that sent it. */
  url: string
}

export interface PageHooks {
  /** Each answers whether the page may go on. */
  onWindowOpen(listener: (url: string) => boolean): void
  onNavigate(listener: (url: string) => boolean): void
  onRedirect(listener: (url: string) => boolean): void
  onAttachGuest(listener: () => boolean): void
}

export interface WindowOptions {
  title: string
  width: number
  height: number
  minWidth: number
  minHeight: number
  backgroundColor: string
  icon?: string
}

export interface WindowEvents {
  'ready-to-show': []
  closed: []
  'load-finished': []
  'load-failed': [code: number, text: string, address: string, mainFrame: boolean]
  unresponsive: []
  'page-gone': [reason: string, exitCode: number]
}

export interface Win {
  restore(): void
  show(): void
  focus(): void
  minimised(): boolean
  destroyed(): boolean
  loading(): boolean
  load(urlOrFile: string): Promise<void>
  openDevTools(): void
  send(channel: string, payload: unknown): void
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void
}

/** What the system itself does when the item is chosen. */
export type MenuRole =
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'about'

export type MenuItem =
  | { type: 'separator' }
  | {
      type?: 'normal'
      label: string
      role?: MenuRole
      /** Written like "CmdOrCtrl+Shift+P". */
      accelerator?: string
      enabled?: boolean
      click?: () => void
    }
  | {
      type: 'submenu'
      label: string
      /** The help menu, which macOS gives a search field. */
      help?: boolean
      items: MenuItem[]
    }
