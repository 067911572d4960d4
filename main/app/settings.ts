import type { AppSettings, SettingsPatch } from '../../shared/app'
import { DEFAULT_PORTAL_URL, OFFLINE_GRACE_DAYS_DEFAULT } from '../../shared/constants'

type Listener = (next: AppSettings, previous: AppSettings) => void

const settings: AppSettings = {
  portalUrl: DEFAULT_PORTAL_URL,
  workspacePath: '',
  rscriptPath: null,
  offlineGraceDays: OFFLINE_GRACE_DAYS_DEFAULT,
  language: 'auto',
  assistantContextLevel: 'estrutura',
  telemetry: false,
  viewer: { defaultColormap: 'grayscale', interpolate: true, showCrosshair: true, syncSlices: true },
  editor: { fontSize: 13, tabSize: 2, wordWrap: true, minimap: false },
  syncHistoryWithPortal: true,
}

export function getSettings(): AppSettings {
  return structuredClone(settings)
}

export function updateSettings(_patch: SettingsPatch): AppSettings {
  return getSettings()
}

export function onSettingsChanged(_listener: Listener): () => void {
  return () => {}
}
