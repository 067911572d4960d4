/** An AI model of the catalogue, as the interface receives it. */
export interface ModelCatalogEntry {
  id: string
  titulo: string
  repo: string
  licenca: string
  /** Where the full terms stand. */
  licencaUrl: string
  usoComercial: boolean
  bytes: number
}

export interface ModelStatus {
  id: string
  state: 'ausente' | 'baixando' | 'pronto' | 'erro'
  bytesTotal: number
  bytesProntos: number
  path?: string
  arquivoAtual?: { nome: string; indice: number; total: number }
}
