import type { ImageKind } from '../../shared/files'
import type {
  ModelCpuTime,
  ModelEvidence,
  ModelFamily,
  ModelRequirements,
  ModelRuntime,
  ModelTask,
  ModelWeightFile,
} from '../../shared/models'

/** What this system says of a model. Where its weights come from stands in publishers.json. */
export interface ModelDescription {
  id: string
  tarefa: ModelTask
  modalidades: ImageKind[]
  runtime: ModelRuntime
  /** Whether the terms allow commercial use. */
  usoComercial: boolean
  /** The terms' file in the model's hub repository. */
  licencaArquivo?: string
  exige?: Record<string, number | string>
  familia?: ModelFamily
  requisitos?: ModelRequirements
  prepara?: string[]
  evidencia?: EvidenceDefinition[]
  /** There is a text on the people that the model was trained on. */
  populacao?: boolean
  /** How many texts on its limits there are. */
  limites?: number
  tempoCpu?: ModelCpuTime
}

/** `valor` says that there is a text with the value. */
export type EvidenceDefinition = Pick<ModelEvidence, 'tipo' | 'metrica' | 'n' | 'fonte' | 'destaque'> & {
  valor?: true
}

/** A model of the catalogue. What nobody has looked up yet is absent. */
export interface ModelDefinition extends ModelDescription {
  /** On the hub, or where the source stands. */
  repo?: string
  licencaUrl?: string
  arquivos: ModelWeightFile[]
  sourceUnknown?: true
}

/** The name under which a file lies in the model's folder. */
export function nomeDoArquivo({ nomeLocal, path }: ModelWeightFile): string {
  return nomeLocal ?? path.slice(path.lastIndexOf('/') + 1)
}

/** The space that a model takes. */
export function bytesTotais({ arquivos }: ModelDefinition): number {
  return sum(arquivos)
}

/** What a full download moves: a package counts once, whatever it brings. */
export function bytesDeTransferencia({ arquivos }: ModelDefinition): number {
  const packages = new Map(arquivos.flatMap(({ pacote }) => (pacote ? [[pacote.url, pacote] as const] : [])))
  return sum(arquivos.filter(({ pacote }) => !pacote)) + sum([...packages.values()])
}

function sum(pieces: { bytes: number }[]): number {
  return pieces.reduce((total, { bytes }) => total + bytes, 0)
}
