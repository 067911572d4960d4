/** What the way from DICOM to BIDS asks for and answers. */

export interface DicomBidsPlan {
  pasta: string
  geradoEm: string
  series: PlannedSeries[]
  participantes: PlannedParticipant[]
  avisos: string[]
}

export interface PlannedSeries {
  seriesInstanceUid: string
  seriesNumber: number | null
  seriesDescription: string
  modality: string
  nInstancias: number
  /** Those that the application can show without converting them. */
  nSuportadas: number
  arquivo: string
  transferSyntaxUid: string
  comprimida: boolean
  pistas: AcquisitionHints
  /** The key of its participant. */
  participante: string
}

/** What helps to tell a series' BIDS name. */
export interface AcquisitionHints {
  seriesDescription: string | null
  scanningSequence: string | null
  echoTimeMs: number | null
  repetitionTimeMs: number | null
  inversionTimeMs: number | null
  contrastBolusAgent: string | null
}

export interface PlannedParticipant {
  chave: string
  /** Empty without a pseudonym. */
  rotuloSugerido: string
  origemDoRotulo: 'pseudonimo' | 'ausente'
  nSeries: number
  identificacao: {
    pacienteId: string
    pacienteNome: string
    nascimento: string
    dataDoEstudo: string
    estudoUid: string
  }
}

export interface DicomBidsRequest {
  pasta: string
  destino: string
  nomeDoConjunto: string
  autores?: string[]
  licenca?: string
  series: RequestedSeries[]
  sobrescrever: boolean
}

export interface RequestedSeries {
  seriesInstanceUid: string
  sub: string
  ses?: string
  datatipo: string
  sufixo: string
  entidades: Record<string, string>
  /** Only what a person has confirmed is checked and written. */
  confirmada: boolean
  origemDaSugestao?: string
}

export interface DicomBidsCheck {
  erros: CheckEntry[]
  avisos: CheckEntry[]
  caminhos: { seriesInstanceUid: string; caminhoRelativo: string }[]
  podeGravar: boolean
}

export interface CheckEntry {
  gravidade: 'erro' | 'aviso'
  regra: string
  /** Empty when the entry is about the whole request. */
  serieUid: string
  frase: string
}

export interface DicomBidsResult {
  raiz: string
  /** In the order of writing. */
  arquivos: WrittenEntry[]
  participantes: string[]
  /** What people must still do. */
  pendencias: string[]
  notasDaConversao: string[]
  conferencia: DicomBidsCheck
}

export interface WrittenEntry {
  caminhoRelativo: string
  bytes: number
  sha256: string
  papel: 'volume' | 'bval' | 'bvec' | 'sidecar' | 'descritor' | 'participantes' | 'leiame'
  seriesInstanceUid?: string
}
