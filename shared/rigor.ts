/** Records that let an analysis be audited and run again; their owners fill them in. */
export type RigorRecord = Record<string, unknown>

export const DECISOES = ['aceito', 'corrigido', 'recusado'] as const
export type ReviewDecision = (typeof DECISOES)[number]

/** What a person decided about one structure of a mask that a model had proposed. */
export interface SegmentReview {
  /** The structure's label in the mask, 1 to 255. */
  id: number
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

export interface RecordedInput {
  arquivo: string
  /** Of what the file holds, uncompressed. */
  sha256: string
  /** As it lies on the disk. */
  bytes: number
}

/** What a run read, in the run's folder. */
export interface InputsRecord {
  jobId: string
  gravadoEm: string
  arquivos: RecordedInput[]
  /** Inputs that could not be read. */
  ausentes: string[]
  /** The run had ended before this was written, so the files may have changed since. */
  tardio: boolean
}

export interface InputsCheckResult {
  confere: boolean
  temRegistro: boolean
  gravadoEm: string
  divergencias: { arquivo: string; antes: string; depois: string; frase: string }[]
  frases: string[]
}

export type RerunVerdict = 'identico' | 'equivalente' | 'diferente'

/** How a run came out the second time. */
export interface RerunComparison {
  veredito: RerunVerdict
  /** Sentences, the grave ones first. */
  diferencas: string[]
  /** How far numbers may lie apart. */
  tolerancia: string
  jobIdReexecucao: string
}
