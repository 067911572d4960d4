import { create } from 'zustand'
import type { AuthStatus } from '../../shared/account'
import type { AppInfo, AppSettings, SettingsPatch } from '../../shared/app'
import type { ImageKind } from '../../shared/files'
import type { Chave } from '../../shared/i18n'
import type { JobEvent } from '../../shared/jobs'
import type { DownloadTask } from '../../shared/openneuro'
import { type RInfo, withoutR } from '../../shared/r'
import type { RScriptMeta } from '../../shared/scripts'
import { api, errorMessage } from './api'
import { applyJobEvents, type JobSlices } from './jobEvents'
import { t } from './language'

export interface ToastRequest {
  kind: 'success' | 'info' | 'warning' | 'error'
  /** Already translated, like the message. */
  title: string
  message?: string
  /** Milliseconds on screen; 0 keeps the toast until it is closed. */
  timeout?: number
}

export interface Toast extends ToastRequest {
  id: string
  timeout: number
}

/** A document of the viewer, known by its path. */
export interface OpenDocument {
  path: string
  name: string
  kind: ImageKind
  /** The public dataset that the file was downloaded from. */
  datasetId?: string
}

interface State extends JobSlices {
  auth: AuthStatus
  settings: AppSettings | null
  appInfo: AppInfo | null
  /** null until a detection has answered. */
  rInfo: RInfo | null
  booted: boolean
  /** The run last started from the interface. */
  activeJobId: string | null
  downloads: DownloadTask[]
  scripts: RScriptMeta[]
  toasts: Toast[]
  railExpanded: boolean
  openDocs: OpenDocument[]
  activeDocPath: string | null
}

interface Actions {
  boot(): Promise<void>
  setAuth(auth: AuthStatus): void
  logout(): Promise<void>
  reloadSettings(): Promise<void>
  saveSettings(patch: SettingsPatch): Promise<void>
  refreshR(force?: boolean): Promise<void>
  reloadScripts(): Promise<void>
  reloadJobs(): Promise<void>
  applyJobEvent(event: JobEvent): void
  clearConsole(jobId: string): void
  setActiveJob(jobId: string | null): void
  reloadDownloads(): Promise<void>
  toast(request: ToastRequest): void
  dismissToast(id: string): void
  toggleRail(): void
  openDoc(document: OpenDocument): void
  closeDoc(path: string): void
  setActiveDoc(path: string | null): void
}

const INITIAL: State = {
  auth: { state: 'signed-out' },
  settings: null,
  appInfo: null,
  rInfo: null,
  booted: false,
  jobs: [],
  activeJobId: null,
  consoleLines: {},
  downloads: [],
  scripts: [],
  toasts: [],
  railExpanded: true,
  openDocs: [],
  activeDocPath: null,
}

const JOBS_LOADED = 200
const TOAST_MS = { error: 9000, warning: 4500, info: 4500, success: 4500 }
let toastCount = 0

/** What the interface knows of the back end, and what all its screens share. Nothing here is kept on disk. */
export const useStore = create<State & Actions>()((set, get) => {
  const failed = (title: Chave) => (error: unknown) =>
    get().toast({ kind: 'error', title: t(title), message: errorMessage(error) })

  const loadAfterSignIn = () => {
    get().refreshR()
    get().reloadScripts()
    get().reloadJobs()
    get().reloadDownloads()
  }

  return {
    ...INITIAL,

    async boot() {
      try {
        const [auth, settings, appInfo] = await Promise.all([
          api.auth.status(),
          api.settings.get(),
          api.app.info(),
        ])
        set({ auth, settings, appInfo, booted: true })
        if (auth.state !== 'signed-in') return
        loadAfterSignIn()
        api.auth.refresh().then(
          (refreshed) => set({ auth: refreshed }),
          () => {},
        )
      } catch (error) {
        set({ booted: true })
        failed('aviso.falha_iniciar')(error)
      }
    },

    setAuth(auth) {
      const before = get().auth.state
      set({ auth })
      if (auth.state === 'signed-in' && before !== 'signed-in') loadAfterSignIn()
    },

    async logout() {
      await api.auth.logout()
      applyPushed()
      set({
        auth: { state: 'signed-out' },
        jobs: [],
        scripts: [],
        downloads: [],
        openDocs: [],
        consoleLines: {},
        activeDocPath: null,
        activeJobId: null,
      })
    },

    async reloadSettings() {
      await api.settings
        .get()
        .then((settings) => set({ settings }))
        .catch(failed('aviso.configuracoes'))
    },

    async saveSettings(patch) {
      await api.settings
        .update(patch)
        .then((settings) => set({ settings }))
        .catch(failed('aviso.nao_salvou'))
    },

    async refreshR(force = false) {
      await api.r.detect(force).then(
        (rInfo) => set({ rInfo }),
        (error) => set({ rInfo: withoutR(errorMessage(error)) }),
      )
    },

    async reloadScripts() {
      await api.scripts
        .list()
        .then((scripts) => set({ scripts }))
        .catch(failed('aviso.biblioteca'))
    },

    async reloadJobs() {
      await api.jobs.list(JOBS_LOADED).then(
        (jobs) => {
          applyPushed() // what came before the answer is older than it
          set({ jobs })
        },
        () => {},
      )
    },

    applyJobEvent: (event) => set((state) => applyJobEvents(state, [event])),

    clearConsole: (jobId) => {
      applyPushed()
      set(({ consoleLines: { [jobId]: _, ...others } }) => ({ consoleLines: others }))
    },

    setActiveJob: (activeJobId) => set({ activeJobId }),

    async reloadDownloads() {
      await api.downloads.list().then(
        (downloads) => {
          applyPushed()
          set({ downloads })
        },
        () => {},
      )
    },

    toast(request) {
      const toast = { ...request, id: `t${++toastCount}`, timeout: request.timeout ?? TOAST_MS[request.kind] }
      set(({ toasts }) => ({ toasts: [...toasts, toast] }))
      if (toast.timeout > 0) setTimeout(() => get().dismissToast(toast.id), toast.timeout)
    },

    dismissToast: (id) => {
      if (get().toasts.some((toast) => toast.id === id))
        set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }))
    },

    toggleRail: () => set(({ railExpanded }) => ({ railExpanded: !railExpanded })),

    openDoc: (document) =>
      set(({ openDocs }) => ({
        openDocs: openDocs.some(({ path }) => path === document.path) ? openDocs : [...openDocs, document],
        activeDocPath: document.path,
      })),

    closeDoc: (path) =>
      set(({ openDocs, activeDocPath }) => {
        const others = openDocs.filter((document) => document.path !== path)
        return {
          openDocs: others,
          activeDocPath: activeDocPath === path ? (others.at(-1)?.path ?? null) : activeDocPath,
        }
      }),

    setActiveDoc: (activeDocPath) => set({ activeDocPath }),
  }
})

/** Keeps the store up to date with what the back end publishes, until the answered function is called. */
export function subscribeToMainProcess(): () => void {
  const subscriptions = [
    api.auth.onChanged((auth) => push({ auth })),
    api.r.onStatusChanged((rInfo) => push({ rInfo })),
    api.jobs.onEvent((job) => push({ job })),
    api.downloads.onProgress((download) => push({ download })),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}

type Pushed = { auth: AuthStatus } | { rInfo: RInfo } | { job: JobEvent } | { download: DownloadTask }

// A busy run pushes thousands of events a second. They wait here for the next frame, so that the screen is
// drawn once for all of them.
let pushed: Pushed[] = []
let scheduled: (() => void) | null = null
const MAX_WAITING = 10_000

function push(event: Pushed) {
  pushed.push(event)
  if (pushed.length >= MAX_WAITING) applyPushed()
  else scheduled ??= atNextFrame(applyPushed)
}

/** Applies what was pushed since the last frame, in order. */
function applyPushed() {
  scheduled?.()
  scheduled = null
  const events = pushed
  pushed = []
  for (let i = 0; i < events.length; ) {
    const event = events[i]!
    if ('job' in event) {
      const jobEvents: JobEvent[] = []
      for (let next = events[i]; next && 'job' in next; next = events[++i]) jobEvents.push(next.job)
      useStore.setState((state) => applyJobEvents(state, jobEvents))
      continue
    }
    i++
    if ('auth' in event) useStore.getState().setAuth(event.auth)
    else if ('rInfo' in event) useStore.setState({ rInfo: event.rInfo })
    else useStore.setState(({ downloads }) => ({ downloads: withTask(downloads, event.download) }))
  }
}

function withTask(downloads: DownloadTask[], task: DownloadTask): DownloadTask[] {
  const at = downloads.findIndex(({ id }) => id === task.id)
  return at < 0 ? [task, ...downloads] : downloads.with(at, task)
}

/** A hidden page gets no frames, but must not fall behind. Answers how to call it off. */
function atNextFrame(action: () => void): () => void {
  const frame = globalThis.requestAnimationFrame?.(action)
  const timer = setTimeout(action, 250)
  return () => {
    clearTimeout(timer)
    if (frame !== undefined) cancelAnimationFrame(frame)
  }
}
