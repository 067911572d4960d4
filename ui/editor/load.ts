import type * as Widget from 'monaco-editor/editor'
import { LANGUAGE_ID, R_CONFIGURATION, R_LANGUAGE } from './language'
import { rTheme, THEME_ID } from './theme'

export type Monaco = typeof Widget

export const FONT_FAMILY = '"JetBrains Mono", ui-monospace, SFMono-Regular, Menlo, Consolas, monospace'

let loading: Promise<Monaco> | null = null
let loaded: Monaco | null = null
let registered = false

/** The editor widget: large, so it is fetched when the first editor is shown, and shared from then on. */
export function carregarEditor(): Promise<Monaco> {
  loading ??= load().catch((error) => {
    loading = null // the next editor tries again
    throw error instanceof Error ? error : new Error('Falha ao carregar o editor.')
  })
  return loading
}

/** What `carregarEditor` answers, once it has answered. */
export function loadedEditor(): Monaco | null {
  return loaded
}

async function load(): Promise<Monaco> {
  definirFabricaDeWorkers()
  const [{ monaco }] = await Promise.all([
    import('./widget'),
    // The widget measures its letters once, when it is created.
    document.fonts.load(`13px ${FONT_FAMILY}`).catch(() => {}),
  ])
  registrarLinguagemR(monaco)
  loaded = monaco
  return monaco
}

function definirFabricaDeWorkers() {
  globalThis.MonacoEnvironment ??= {
    async getWorker() {
      const { default: EditorWorker } = await import('monaco-editor/editor/editor.worker.js?worker')
      return new EditorWorker()
    },
  }
}

function registrarLinguagemR({ languages, editor }: Monaco) {
  if (registered) return
  registered = true
  languages.register({ id: LANGUAGE_ID, extensions: ['.R', '.r'], aliases: ['R', 'r'] })
  languages.setMonarchTokensProvider(LANGUAGE_ID, R_LANGUAGE)
  languages.setLanguageConfiguration(LANGUAGE_ID, R_CONFIGURATION)
  editor.defineTheme(THEME_ID, rTheme())
}
