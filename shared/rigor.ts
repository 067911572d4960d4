import type { ModelCatalogEntry } from './models'

/** In a run's folder: what its AI model was, and what the person was warned of and decided before it started. */
export const MODEL_CARD_FILE = 'ficha-modelo.json'
export const DECISION_FILE = 'decisao-pre-execucao.json'

export const DECISOES = ['aceito', 'corrigido', 'recusado'] as const
export type ReviewDecision = (typeof DECISOES)[number]

/** What a person decided about one structure of a mask that a model had proposed. */
export interface SegmentReview {
  /** From 1 to 255: each lesion of a class has its own. */
  id: number
  /** The number that stands for it in the mask. Without one, as in older records, that is the id. */
  valor?: number
  nome: string
  decisao: ReviewDecision
  voxelsAdicionados: number
  voxelsRemovidos: number
  /** null when it was not measured. */
  dice: number | null
  volumeMm3: number
}

/** What a review panel hands over, beside the path of the revised mask. */
export interface MaskReview {
  modelId: string
  modelTitulo: string
  segmentos: SegmentReview[]
  ferramentas: string[]
  pesoSha256?: string
  cardId?: string
  jobId?: string
  duracaoS?: number
  observacao?: string
  revisor?: { nome?: string; email?: string }
}

/** The record beside a revised mask. */
export interface MaskReviewRecord extends MaskReview {
  /** When it was written, in UTC. */
  quando: string
  /** SHA-256 of what the revised mask holds, uncompressed. */
  hashRevisada: string
  hashProposta?: string
}

export interface RecordedFile {
  arquivo: string
  /** Of what the file holds, uncompressed. */
  sha256: string
  /** As it lies on the disk. */
  bytes: number
  /** Its size and times: as long as they are these, it needn't be read again. Older records have none. */
  marca: string
}

/**
 * The files among the person's data that a run opened, in the run's folder. Where nobody can tell, because its code reads
 * files in ways of its own, also those that it was given and what lies beside them.
 */
export interface InputsRecord {
  jobId: string
  gravadoEm: string
  arquivos: RecordedFile[]
  /** Inputs that could not be read. */
  ausentes: string[]
  /** Files that changed while the run lasted: nobody can tell what it read. */
  alterados: string[]
  /** The run had ended before this was written, so the files may have changed since. */
  tardio: boolean
  /** Where those of these files come from that other runs and conversions have made. */
  origins?: InputOrigins
  /** The run's folder when this was written: by it, files in a profile that has moved are found. */
  jobDir: string
}

export interface InputOrigins {
  /** The person's own files, from which all began. Without a digest where nobody knows what they held then. */
  files: RecordedFile[]
  steps: OriginStep[]
}

/** One run, one conversion, or one person's work on what a run had left, on the way from there. */
export interface OriginStep {
  /** The run's folder, the converted file, or the one that somebody put or changed in a run's folder. */
  made: string
  from: string[]
  run?: { id: string; scriptId: string; scriptTitle: string }
  /** That run took people's identities out: what it read may name them. */
  deidentified?: true
  /** The run didn't leave it so. */
  byHand?: true
  /** The run didn't come to its end, so that nobody can tell whose it is. */
  unclear?: true
  /** The record of the review from which it came. */
  review?: string
}

export interface InputsCheckResult {
  confere: boolean
  temRegistro: boolean
  gravadoEm: string
  divergencias: { arquivo: string; antes: string; depois: string; frase: string }[]
  frases: string[]
}

/** The last one: neither run left anything that tells whether the result is the same. */
export type RerunVerdict = 'identico' | 'equivalente' | 'diferente' | 'incomparavel'

/** How a run came out the second time. */
export interface RerunComparison {
  veredito: RerunVerdict
  /** Measures and data came out the same, whatever else is different. */
  sameResults: boolean
  /** Sentences, the grave ones first. */
  diferencas: string[]
  /** How far measures may lie apart. */
  tolerancia: string
  jobIdReexecucao: string
}

/** A weight file as it was when a project froze its model. */
export interface FrozenWeightEntry {
  modelId: string
  arquivo: string
  sha256: string
  bytes: number
  congeladoEm: string
}

/** Whether the weights that a project froze are still the same. */
export type FreezeCheckResult =
  | { ok: true; modelId: string }
  | {
      ok: false
      modelId: string
      /** What people call the project. */
      projeto: string
      arquivo: string
      esperado: string
      /** Empty when the file is missing. */
      encontrado: string
    }

/** What a model's weights were when it ran, as it stands beside the run. */
export interface ModelCardRecord {
  modelId: string
  registradoEm: string
  appVersao: string
  idioma: string
  catalogo: ModelCatalogEntry
  pesos: {
    arquivo: string
    bytes: number
    /** Empty when the catalogue knows none. */
    sha256Catalogo: string
    /** Empty when the file is neither recorded nor there. */
    sha256Local: string
    presente: boolean
  }[]
  licenca: { nome: string; url: string; usoComercial: boolean }
  pastaDoModelo: string
}

export const TIPOS_VALIDACAO = ['segmentacao', 'escore', 'eventos'] as const
export const REFERENCIAS = ['manual', 'revisada', 'externa'] as const

/** With fewer cases, a validation only suggests something. */
export const N_MINIMO_CONFIRMATORIO = 10

export interface LocalMetric {
  mediana?: number
  media?: number
  iqr?: [number, number]
  ic95?: [number, number]
}

/** How a model did on somebody's own cases. */
export interface LocalValidationRecord {
  modelId: string
  tipo: (typeof TIPOS_VALIDACAO)[number]
  n: number
  /** Too few cases to conclude from, or declared so. */
  exploratorio: boolean
  metricas: Record<string, LocalMetric>
  referencia: (typeof REFERENCIAS)[number]
  quando: string
  /** So many cases whose prediction and reference were paired by the order of the files alone. */
  pelaOrdem?: number
  pesoSha256?: string
  criterio?: string
  aviso?: string
}

export interface PackagedFile {
  arquivo: string
  sha256: string
  bytes: number
}

/** A file too large for a package, which names it instead. */
export interface OmittedFile extends PackagedFile {
  /** Where it lies on this machine. */
  caminho: string
}

export interface ProvenanceManifest {
  escopo: 'job' | 'projeto'
  id: string
  criadoEm: string
  appVersao: string
  /** Every file of the package but the manifest itself. */
  entradas: PackagedFile[]
  modelos: { id: string; licenca: string; licencaUrl?: string; sha256?: string }[]
  /** Versions of what ran. */
  motores: Record<string, string>
  omitidos?: OmittedFile[]
  /** What the package can't vouch for, or lacks: sentences in the language in use. */
  ressalvas?: string[]
}

export interface ProvenancePackage {
  /** Of the ZIP file. */
  path: string
  manifesto: ProvenanceManifest
}
