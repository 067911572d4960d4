import { isRecord } from '../../shared/values'
import { t } from './language'
import { navigate, ROUTES, type Route } from './router'
import { type OpenDocument, useStore } from './store'

// How one screen opens another with something in its hands. The receiving side stands here too, so that the names
// in the address and in the session's storage are written once.

export interface LabRequest {
  /** The analysis to open, by its id; the Lab keeps the one it has when there is none. */
  card?: string
  /** The input files, by their absolute paths. They take the place of those in the Lab. */
  files?: string[]
  /** Files that join those in the Lab. */
  added?: string[]
  /** Parameters of an earlier run, by name, for the card. The others start from the card's defaults. */
  params?: Record<string, unknown>
  /** The file with the code of that run. */
  codeFile?: string
}

/**
 * Opens the Lab. All but the card is taken once: coming back to the address later brings none.
 * @param onRefused What to do instead when the window's storage takes nothing. Without it the Lab opens all the same,
 * and says that the files stayed behind.
 */
export function openLab(
  { card, files, added, params, codeFile }: LabRequest = {},
  onRefused?: (error: unknown) => void,
) {
  try {
    if (files) sessionStorage.setItem(PENDING_INPUTS_KEY, JSON.stringify(files))
    if (added) sessionStorage.setItem(PENDING_ADDED_KEY, JSON.stringify(added))
    if (params) sessionStorage.setItem(PENDING_PARAMS_KEY, JSON.stringify(params))
    if (codeFile) sessionStorage.setItem(PENDING_CODE_KEY, JSON.stringify(codeFile))
  } catch (error) {
    // The storage is full or forbidden.
    if (onRefused) return onRefused(error)
    useStore.getState().toast({
      kind: 'warning',
      title: t('resultados.toast.entradas.titulo'),
      message: t('resultados.toast.entradas.mensagem'),
    })
  }
  navigate(ROUTES.lab, { script: card })
}

/** For the Lab: what it was opened with. All but the card is gone afterwards. */
export function takeLabRequest({ params: { script } }: Route): LabRequest {
  const files = take(PENDING_INPUTS_KEY)
  const added = take(PENDING_ADDED_KEY)
  const params = take(PENDING_PARAMS_KEY)
  const codeFile = take(PENDING_CODE_KEY)
  return {
    card: script || undefined,
    files: pathsIn(files),
    added: pathsIn(added),
    params: isRecord(params) ? params : undefined,
    codeFile: typeof codeFile === 'string' ? codeFile : undefined,
  }
}

function pathsIn(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined
  return value.filter((path) => typeof path === 'string' && path.trim() !== '')
}

/** What the Viewer shows over the opened file, by absolute paths. */
export interface ViewerOptions {
  /** A volume over a volume. */
  overlay?: string
  /** A table of annotations over a recording. */
  annotations?: string
  /** The overlay is a proposal that a person is to review. */
  review?: boolean
  /** The overlay is to be seen beside its correction. */
  compare?: boolean
}

/** Opens a file in the Viewer. The path must be as the back end gave it. */
export function openViewer(path: string, { overlay, annotations, review, compare }: ViewerOptions = {}) {
  navigate(ROUTES.viewer, {
    path,
    [PARAM_SOBREPOSICAO]: overlay,
    [PARAM_MARCACOES]: annotations,
    [PARAM_REVISAR]: review ? '1' : undefined,
    [PARAM_COMPARAR]: compare ? '1' : undefined,
  })
}

/** Opens files in the Viewer whose names and kinds are known; the last one stands in front. */
export function openDocuments(...documents: OpenDocument[]) {
  useStore.getState().openDoc(...documents)
  navigate(ROUTES.viewer)
}

/** For the Viewer: the file that its address asks for; null when it asks for none. */
export function viewerRequest({ params }: Route): ({ path: string } & ViewerOptions) | null {
  if (!params.path) return null
  return {
    path: params.path,
    overlay: params[PARAM_SOBREPOSICAO] || undefined,
    annotations: params[PARAM_MARCACOES] || undefined,
    review: params[PARAM_REVISAR] === '1',
    compare: params[PARAM_COMPARAR] === '1',
  }
}

/** The tabs of the settings, as their address names them. */
export type SettingsTab =
  'conta' | 'r' | 'python' | 'pacotes' | 'cache' | 'pastas' | 'rigor' | 'aparencia' | 'sobre'

export function openSettings(aba?: SettingsTab) {
  navigate(ROUTES.settings, { aba })
}

const PARAM_SOBREPOSICAO = 'overlay'
const PARAM_MARCACOES = 'annotations'
const PARAM_REVISAR = 'revisar'
const PARAM_COMPARAR = 'comparar'

const PENDING_INPUTS_KEY = 'lumacrest.pendingInputs'
const PENDING_ADDED_KEY = 'lumacrest.pendingAdded'
const PENDING_PARAMS_KEY = 'lumacrest.pendingParams'
const PENDING_CODE_KEY = 'lumacrest.pendingCode'

function take(key: string): unknown {
  try {
    const text = sessionStorage.getItem(key)
    sessionStorage.removeItem(key)
    return text ? JSON.parse(text) : null
  } catch {
    return null
  }
}
