export interface PyInfo {
  available: boolean
  pythonPath: string | null
  version: string | null
  managedEnvPath: string | null
  managedEnvReady: boolean
  source: string
  reticulateReady: boolean
  error?: string
}

/** What is known when no usable Python is. */
export function withoutPython(error?: string): PyInfo {
  return {
    available: false,
    pythonPath: null,
    version: null,
    managedEnvPath: null,
    managedEnvReady: false,
    source: 'none',
    reticulateReady: false,
    ...(error ? { error } : {}),
  }
}

export type Ecosystem = 'r' | 'python'

export interface PackageUpdateRequest {
  ecosystem: Ecosystem
  names: string[]
}

export interface PackageProgress {
  ecosystem: Ecosystem
  message: string
  done?: true
}

export const SETUP_STEPS = ['r', 'pacotes-r', 'python', 'pacotes-python'] as const
export type SetupStepId = (typeof SETUP_STEPS)[number]

export type SetupStepState = 'pendente' | 'conferindo' | 'instalando' | 'ok' | 'erro' | 'pulado'

export interface SetupStep {
  id: SetupStepId
  state: SetupStepState
  /** A whole number from 0 to 100. */
  progresso: number
  /** False when the person has to install it by hand on this machine. */
  automatica: boolean
  obrigatoria: boolean
  /** What is being done or came of it, in the user's language. */
  detalhe?: string
  /** Why it failed, likewise. */
  erro?: string
  /**
   * What somebody with administrator rights runs instead, ready to copy: a command, or the path of the downloaded
   * installer.
   */
  byHand?: string
}

export interface SetupState {
  /** A run is in progress. */
  ativo: boolean
  passos: SetupStep[]
  progresso: number
  pronto: boolean
  /** True until the person has finished or put off the first-run setup. */
  primeiraExecucao: boolean
  plataforma: string
}

/** An R package that the application or one of its cards uses. */
export interface RPackageStatus {
  name: string
  installed: boolean
  version: string | null
  /** What it is for, in the user's language. */
  purpose: string
  requiredBy: string[]
  optional: boolean
}

/** A package of either ecosystem, with the version installed here and the latest one published. */
export interface PackageStatus {
  ecosystem: Ecosystem
  name: string
  installed: boolean
  installedVersion: string | null
  /** Null when none is known. */
  latestVersion: string | null
  /** The latest one is newer, and fits the R or Python in use. */
  updateAvailable: boolean
  purpose: string
  optional: boolean
  /** Titles of the cards that use it. */
  requiredBy: string[]
  /** Its public page. */
  url: string
  /** When the published versions were last asked for, as an ISO time. */
  checkedAt?: string
  /** Why the installed versions of its ecosystem could not be read. */
  error?: string
}

export interface UpdateCheckResult {
  packages: PackageStatus[]
  checkedAt: string
  /** Indexes that could not be asked, with the reason in the user's language. */
  unavailable: { ecosystem: Ecosystem; reason: string }[]
}

/** What the compatibility check found, as it is kept in a file. */
export interface CompatibilityReport {
  startedAt: string
  finishedAt: string
  durationMs: number
  /** Cards of the library; `passed` counts those that work here. */
  total: number
  passed: number
  failed: { scriptId: string; title: string; error: string }[]
  /** Cards that could not be tried. */
  skipped: { scriptId: string; reason: string }[]
  /** The packages that were installed. */
  versions: { ecosystem: Ecosystem; name: string; version: string }[]
}

/** The compatibility check among the runs. */
export const COMPAT_SCRIPT_ID = 'verificacao-compatibilidade'
