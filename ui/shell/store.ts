import { create } from 'zustand'
import type { AuthStatus } from '../../shared/account'
import type { AppInfo, SettingsPatch, ShownSettings } from '../../shared/app'
import type { ImageKind } from '../../shared/files'
import { IDIOMA_PADRAO, idiomaEfetivo, type TextKey } from '../../shared/i18n'
import { type RInfo, withoutR } from '../../shared/r'
import type { RScriptMeta } from '../../shared/scripts'
import { api, errorMessage } from './api'
import { t } from './language'
import { mayLeave } from './leaving'
import { loadTexts } from './loadLanguage'

export interface ToastRequest {
  kind: 'success' | 'info' | 'warning' | 'error'
  /** Already translated, like the message. */
  title: string
  message?: string
  /** What the message offers to do. */
  action?: { label: string; run: () => void }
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
  /** The file that it was converted from. */
  original?: string
  /** The public dataset that the file was downloaded from. */
  datasetId?: string
}

interface State {
  auth: AuthStatus
  settings: ShownSettings | null
  appInfo: AppInfo | null
  /** null until a detection has answered. */
  rInfo: RInfo | null
  booted: boolean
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
  /** Answers whether they are saved; when they aren't, the person has been told why. */
  saveSettings(patch: SettingsPatch): Promise<boolean>
  refreshR(force?: boolean): Promise<void>
  reloadScripts(): Promise<void>
  toast(request: ToastRequest): void
  dismissToast(id: string): void
  toggleRail(): void
  /** Several come in one step, so that only the last one, which stands in front, is read at once. */
  openDoc(...documents: OpenDocument[]): void
  closeDoc(path: string): void
  setActiveDoc(path: string | null): void
}

const INITIAL: State = {
  auth: { state: 'signed-out' },
  settings: null,
  appInfo: null,
  rInfo: null,
  booted: false,
  scripts: [],
  toasts: [],
  railExpanded: true,
  openDocs: [],
  activeDocPath: null,
}

const TOAST_MS = { error: 9000, warning: 4500, info: 4500, success: 4500 }
let toastCount = 0

/**
 * What all screens share: who is signed in, the settings, R, the cards, the open documents. Nothing here is kept on
 * disk. What belongs to one capability has a store in its folder.
 */
export const useStore = create<State & Actions>()((set, get) => {
  const loadAfterSignIn = () => {
    get().refreshR()
    get().reloadScripts()
  }

  return {
    ...INITIAL,

    async boot() {
      const before = get().auth
      try {
        const [auth, settings, appInfo] = await Promise.all([
          api.auth.status(),
          api.settings.get(),
          api.app.info(),
        ])
        await loadTexts(idiomaEfetivo(settings.language, appInfo.systemLanguage))
        set({ settings, appInfo, booted: true })
        // Somebody may have signed in since this was asked.
        if (get().auth !== before) return
        get().setAuth(auth)
        if (auth.state !== 'signed-in') return
        api.auth.refresh().then(
          (refreshed) => get().auth === auth && set({ auth: refreshed }),
          () => {},
        )
      } catch (error) {
        await loadTexts(IDIOMA_PADRAO)
        set({ booted: true })
        tellFailure('aviso.falha_iniciar', error)
      }
    },

    setAuth(auth) {
      const before = get().auth.state
      set({ auth })
      if (auth.state === 'signed-in' && before !== 'signed-in') loadAfterSignIn()
    },

    async logout() {
      if (!(await mayLeave('sign-out'))) return
      await api.auth.logout()
      set({ auth: { state: 'signed-out' }, scripts: [], openDocs: [], activeDocPath: null })
    },

    async reloadSettings() {
      await api.settings
        .get()
        .then((settings) => set({ settings }))
        .catch((error) => tellFailure('aviso.configuracoes', error))
    },

    async saveSettings(patch) {
      try {
        set({ settings: await api.settings.update(patch) })
        return true
      } catch (error) {
        tellFailure('aviso.nao_salvou', error)
        return false
      }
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
        .catch((error) => tellFailure('aviso.biblioteca', error))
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

    openDoc: (...documents) => set((state) => documents.reduce(withDocument, state)),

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

function withDocument({ openDocs }: Pick<State, 'openDocs' | 'activeDocPath'>, document: OpenDocument) {
  return {
    openDocs: openDocs.some(({ path }) => path === document.path) ? openDocs : [...openDocs, document],
    activeDocPath: document.path,
  }
}

/** The id of the account that is signed in. */
export function signedInPerson(): number | null {
  const { auth } = useStore.getState()
  return auth.state === 'signed-in' ? auth.session.user.id : null
}

/**
 * Tells the person that something they asked for has failed.
 * @param title What failed, as a text's key.
 * @param error Why: whatever was thrown, or the sentence of a refused request.
 */
export function tellFailure(title: TextKey, error: unknown) {
  useStore.getState().toast({ kind: 'error', title: t(title), message: errorMessage(error) })
}

/** Keeps the store up to date with what the back end publishes, until the answered function is called. */
export function subscribeToMainProcess(): () => void {
  const subscriptions = [
    api.auth.onChanged((auth) => useStore.getState().setAuth(auth)),
    api.r.onStatusChanged((rInfo) => useStore.setState({ rInfo })),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}
