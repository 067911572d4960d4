import type { ImageKind } from './files'

/** What a model does: annotate a recording, segment, classify, or give one vector of numbers per stretch of signal. */
export type ModelTask = 'anotacao-sinal' | 'segmentacao' | 'classificacao' | 'extrator'
export type ModelRuntime = 'safetensors' | 'torchscript' | 'onnx'
export type ModelFamily = 'sinal' | 'tumor' | 'lesao' | 'biomarcador' | 'preparo'

/** An AI model of the catalogue, its texts in the current language. */
export interface ModelCatalogEntry {
  id: string
  /** Absent where nobody has looked it up yet; the same holds for `licencaUrl`. */
  repo?: string
  tarefa: ModelTask
  runtime: ModelRuntime
  /** Where the full terms stand. */
  licencaUrl?: string
  usoComercial: boolean
  titulo: string
  proposito: string
  /** The licence's name. */
  licenca: string
  ressalva: string
  modalidades: ImageKind[]
  /** The space that the model takes once installed. */
  bytes: number
  /** What a full download moves. */
  bytesTransferencia: number
  arquivos: ModelWeightFile[]
  /** This version doesn't know where some of the weights come from, or no digest: it can neither fetch nor prove them. */
  sourceUnknown?: true
  /** What the network itself receives; shown, never checked. */
  exige?: Record<string, number | string>
  familia?: ModelFamily
  requisitos?: ModelRequirements
  /** The cards that prepare data for the model, in order of preference. */
  prepara?: string[]
  evidencia?: ModelEvidence[]
  /** The people the model was trained on. */
  populacao?: string
  limites?: string[]
  tempoCpu?: ModelCpuTime
  /** The built-in cards that declare the model. */
  cartoes?: string[]
}

/** One file of a model's folder. */
export interface ModelWeightFile {
  /** Its place in the repository, or in the package. */
  path: string
  /** Another repository than the model's own. */
  repo?: string
  /** The name it gets in the model's folder; else the last segment of `path`. */
  nomeLocal?: string
  /** Where it is fetched, when not from the hub. */
  url?: string
  bytes: number
  sha256?: string
  /** Nobody serves this file: people make it and install it from a folder. */
  produzidoLocalmente?: { fonte: string; receita: string }
  pacote?: ModelPackageSource
}

/** The ZIP package that a file is a member of. */
export interface ModelPackageSource {
  /** Absent where nobody has looked it up yet. */
  url?: string
  bytes: number
  sha256?: string
  /** The member's place in the package; else the file's `path`. */
  membro?: string
}

/** One item of what is known of a model's validation. */
export interface ModelEvidence {
  tipo: 'externa' | 'interna' | 'local' | 'ausente'
  metrica?: string
  valor?: string
  n?: number
  /** On whom or what it was measured. */
  coorte: string
  fonte?: string
  destaque?: true
}

export interface ModelCpuTime {
  origem: string
  segundos: number
  unidade?: string
  maquina: string
}

/** What the researcher must bring. A field that is absent, empty or false is no demand. */
export interface ModelRequirements {
  modalidades?: ImageKind[]
  /** Roles, each filled by a volume of its own. */
  sequencias?: string[]
  /** Alternative sets of roles, in order of preference. */
  combinacoes?: string[][]
  /** Each combination has weights of its own, so no other sequence may come along. */
  pesoPorCombinacao?: boolean
  mesmoEspaco?: boolean
  semCranio?: boolean
  resolucaoMm?: number
  /** Three numbers joined by "x", "×" or "*". */
  matriz?: string
  /** The beginning of the template space's name. */
  espaco?: string
  /** Channels of each recording, or the number of volumes, by what the model reads. */
  canais?: number
  taxaHz?: number
  /** The shortest recording accepted. */
  janelaS?: number
  montagem?: boolean
  ica?: boolean
}

/** A file that may go into a model. What is absent wasn't measured. */
export interface ModelCompatibilityInput {
  path: string
  kind: ImageKind
  nome?: string
  sequencia?: string | null
  /** "desconhecida" voids the label. */
  origemSequencia?: 'bids' | 'manual' | 'desconhecida'
  espaco?: string
  dims?: number[]
  /** Voxel size in millimetres. */
  pixdim?: number[]
  /** Voxel to world, row by row; the first three rows count. */
  affine?: number[]
  procedencia?: { semCranio?: boolean; cardId?: string }
  heuristica?: { fracaoNaoNula?: number; fundoRuidoso?: boolean }
  canais?: number
  taxaHz?: number
  duracaoS?: number
}

export type CompatibilityState = 'ok' | 'indeterminado' | 'falha'

export type CompatibilityKey =
  | 'entradas'
  | 'modalidades'
  | 'sequencias'
  | 'combinacoes'
  | 'mesmo_espaco'
  | 'sem_cranio'
  | 'resolucao_mm'
  | 'matriz'
  | 'espaco'
  | 'canais'
  | 'taxa_hz'
  | 'janela_s'
  | 'montagem'
  | 'ica'

/** One demand, and what was found. */
export interface ModelCompatibilityCheck {
  chave: CompatibilityKey
  exigido: string
  /** null when nothing could be measured. */
  detectado: string | null
  estado: CompatibilityState
  motivo?: string
  /** The card that would prepare the inputs for this demand. */
  preparaCom?: string
}

export interface ModelCompatibilityReport {
  modelId: string
  /** No demand is broken. */
  podeRodar: boolean
  /** Somebody must confirm what could not be told. */
  exigeConfirmacao: boolean
  verificacoes: ModelCompatibilityCheck[]
  /** The path of each role that was filled, in the order of filling. */
  mapeamento?: Record<string, string>
}

/** How much of a model's weights is on this machine. */
export interface ModelStatus {
  id: string
  state: 'ausente' | 'baixando' | 'pronto' | 'erro'
  bytesTotal: number
  bytesProntos: number
  path?: string
  arquivoAtual?: { nome: string; indice: number; total: number }
  /** The terms forbid commercial use and nobody has accepted them here; not told while it downloads. */
  licencaRestrita?: true
  error?: string
}
