import { isDeepStrictEqual } from 'node:util'
import type { AppSettings, SettingsPatch, ShownSettings } from '../../shared/app'
import { DEFAULT_PORTAL_URL, OFFLINE_GRACE_DAYS_DEFAULT } from '../../shared/constants'
import { log } from './logger'
import { ensureDirs, setWorkspaceDir, workspaceDir } from './paths'
import { perHost } from './platform'
import { mergeSettings } from './settings-rules'
import { createStore } from './store'

type Listener = (next: AppSettings, previous: AppSettings) => void

export const defaultSettings = perHost(
  (): AppSettings => ({
    portalUrl: DEFAULT_PORTAL_URL,
    workspacePath: workspaceDir(),
    rscriptPath: null,
    offlineGraceDays: OFFLINE_GRACE_DAYS_DEFAULT,
    language: 'auto',
    assistantContextLevel: 'estrutura',
    telemetry: false,
    viewer: { defaultColormap: 'grayscale', interpolate: true, showCrosshair: true, syncSlices: true },
    editor: { fontSize: 13, tabSize: 2, wordWrap: true, minimap: false },
    syncHistoryWithPortal: true,
  }),
)

const state = perHost(() => {
  const store = createStore<unknown>('settings.json', defaultSettings())
  // What was written by hand passes the same rules as a change.
  return { store, current: mergeSettings(defaultSettings(), store.get()) }
})

const listeners = new Set<Listener>()

/** A copy. */
export function getSettings(): ShownSettings {
  return shown(state().current)
}

/** The record may name a folder that was never chosen here, as when a lab prepares its computers with it. */
function shown(record: AppSettings): ShownSettings {
  const workspacePath = workspaceDir()
  return {
    ...structuredClone(record),
    workspacePath,
    ...(record.workspacePath !== workspacePath && { otherWorkspacePath: record.workspacePath }),
  }
}

/** The language setting alone, without copying the record: it is read at every translated text. */
export function languageSetting(): AppSettings['language'] {
  return state().current.language
}

/**
 * Applies what is valid in the patch, and answers the whole record. Throws, and leaves everything as it was, when the
 * change can't be written.
 */
export function updateSettings(patch: SettingsPatch): ShownSettings {
  const previous = state().current
  const next = mergeSettings(previous, patch)
  const changed = !isDeepStrictEqual(next, previous)
  // The record and the folder in use part ways when the workspace pointer was lost: then choosing the
  // same folder again brings it back.
  const chosenAgain = patch?.workspacePath !== undefined && next.workspacePath !== workspaceDir()
  if (next.workspacePath !== previous.workspacePath || chosenAgain) moveWorkspace(next.workspacePath)
  if (changed) {
    const failed = state().store.trySet(next)
    if (failed) throw failed
    state().current = next
    notify(next, previous)
  }
  return shown(next)
}

/** Calls the listener after every change; answers how to stop it. */
export function onSettingsChanged(listener: Listener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

function moveWorkspace(path: string): void {
  setWorkspaceDir(path)
  ensureDirs()
  log.info('[configurações] pasta de trabalho alterada para:', path)
}

function notify(next: AppSettings, previous: AppSettings): void {
  for (const listener of [...listeners]) {
    try {
      listener(structuredClone(next), structuredClone(previous))
    } catch (error) {
      log.error('[configurações] observador falhou:', error)
    }
  }
}
