/** A version fixed for a download. */
export interface PinnedSnapshot {
  datasetId: string
  tag: string
  snapshotId?: string
  criadoEm: string | null
  tamanhoBytes: number | null
  origemDaVersao: 'pedido' | 'ultimo-no-momento'
  fixadoEm: string
  nome: string | null
  licenca: string | null
  licencaOrigem: 'dataset_description.json' | null
  doi: string | null
  citacao: DatasetCitation
  /** Newest first; empty when the list could not be read. */
  versoesDisponiveis: string[]
  /** Sentences that say what the record lacks. */
  pendencias: string[]
}

export interface DatasetCitation {
  /** null unless authors, title and year are known. */
  texto: string | null
  autores: string[]
  titulo: string | null
  ano: string | null
  doi: string | null
}
