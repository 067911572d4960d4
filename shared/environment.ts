/** The parts of an environment that could not be asked. */
export const ENVIRONMENT_PARTS = ['r', 'pacotes-r', 'python', 'pacotes-python'] as const
export type EnvironmentPart = (typeof ENVIRONMENT_PARTS)[number]

/** The software that a run used, as it stands in the run's folder. */
export interface EnvironmentSnapshot {
  capturadoEm: string
  app: string
  node: string
  electron: string
  plataforma: string
  r: { versao: string; caminho: string }
  pacotesR: Record<string, string>
  python: { versao: string; caminho: string }
  pacotesPy: Record<string, string>
  naoConsultado: EnvironmentPart[]
  /** Those of the R packages of which only this run's own code knew: where they are missing, nobody asked for them. */
  loaded: string[]
  /** All R packages that the run had loaded when it ended; older records don't say. */
  inUse?: string[]
}

export interface EnvironmentDifference {
  escopo: 'app' | 'plataforma' | 'r' | 'python' | 'pacote-r' | 'pacote-python'
  nome: string
  antes: string
  depois: string
  frase: string
}
