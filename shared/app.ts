import type { ColormapName } from './constants'
import type { Language } from './i18n'

export interface AppInfo {
  version: string
  systemLanguage: Language
  hostVersion: string
  runtimeVersion: string
  webEngineVersion: string
  platform: string
  arch: string
  userDataPath: string
  resourcesPath: string
  isPackaged: boolean
}

export interface AppSettings {
  portalUrl: string
  /** The one in use. */
  workspacePath: string
  rscriptPath: string | null
  offlineGraceDays: number
  language: 'auto' | Language
  assistantContextLevel: 'estrutura' | 'completo'
  telemetry: false
  viewer: {
    defaultColormap: ColormapName
    interpolate: boolean
    showCrosshair: boolean
    syncSlices: boolean
  }
  editor: {
    fontSize: number
    tabSize: number
    wordWrap: boolean
    minimap: boolean
  }
  syncHistoryWithPortal: boolean
}

/** As the page gets them. */
export interface ShownSettings extends AppSettings {
  /** The workspace that the settings file names, where it isn't the one in use. */
  otherWorkspacePath?: string
}

/** Members to change; whatever isn't valid is left out. */
export type SettingsPatch = Partial<Omit<AppSettings, 'viewer' | 'editor'>> & {
  viewer?: Partial<AppSettings['viewer']>
  editor?: Partial<AppSettings['editor']>
}
