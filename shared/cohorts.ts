/** Longer names and reasons are cut. */
export const MAX_COHORT_NAME = 160
export const MAX_EXCLUSION_REASON = 2000

/** A cell of a cohort's tables. */
export type CohortCell = number | string | null

export interface CohortSession {
  /** The session's folder name; null for files outside session folders. */
  id: string | null
  /** The role of each file, and its absolute path. */
  arquivos: Record<string, string>
  data?: string
  /** Values that are others than the participant's, where a table has rows for visits. */
  atributos?: Record<string, CohortCell>
}

export interface CohortParticipant {
  id: string
  /** Of the first visit, where they change. */
  atributos: Record<string, CohortCell>
  sessoes: CohortSession[]
}

export type DictionaryType = 'data' | 'numerica' | 'binaria' | 'categorica' | 'identificador' | 'texto'

export interface DataDictionaryEntry {
  nome: string
  rotulo?: string
  descricao?: string
  tipo: DictionaryType
  unidade: string | null
  origem: 'participants.tsv' | 'tabela-clinica'
  codigosAusencia: string[]
  codigosSuspeitos: { codigo: string; n: number }[]
  niveis?: { codigo: string; rotulo: string }[]
  nPreenchidos: number
  papel: 'sitio' | null
}

export type ObservationalUnit = 'participante' | 'sessao'

export interface CohortQuery {
  id: string
  versao: number
  criadaEm: string
  unidadeObservacional: ObservationalUnit
  papeisExigidos: string[]
  /** Empty means all. */
  variaveis: string[]
  incluirExcluidos: boolean
}

export const CATEGORIAS = ['tecnica', 'cientifica', 'ausente', 'outra'] as const
export type ExclusionCategory = (typeof CATEGORIAS)[number]

export interface CohortExclusion {
  id: string
  participanteId: string
  /** Null excludes the whole participant. */
  sessaoId: string | null
  motivo: string
  categoria: ExclusionCategory
  criadaEm: string
  ativa: boolean
}

export interface CohortRecoding {
  id: string
  variavel: string
  variavelDestino: string
  mapa: Record<string, string>
  motivo?: string
  criadaEm: string
  ativa: boolean
}

/** A run over one participant's files. */
export interface CohortRunLink {
  jobId: string
  coorteId: string
  participanteId: string
  sessaoId: string | null
  scriptId?: string
  batchId?: string
  registradoEm: string
}

export interface ExcludedUnit {
  participanteId: string
  pseudonimo: string
  sessaoId: string | null
  motivo: string
  categoria: ExclusionCategory
  origem: 'exclusao' | 'papel-ausente'
}

export interface AnalyticTable {
  consulta: CohortQuery
  formato: 'largo' | 'longo'
  unidadeObservacional: ObservationalUnit
  colunas: string[]
  linhas: CohortCell[][]
  nUnidades: number
  nParticipantes: number
  nSessoes: number
  excluidos: ExcludedUnit[]
  papeis: string[]
  geradaEm: string
}

export interface CohortSummary {
  id: string
  nome: string
  projectId: string
  nParticipantes: number
  nSessoes: number
  colunas: string[]
  atualizadaEm: string
}

export interface Cohort {
  id: string
  nome: string
  projectId: string
  criadaEm: string
  atualizadaEm: string
  participantes: CohortParticipant[]
  colunas: string[]
  colunaSitio: string | null
  rootPath: string
  tabelaClinica: string | null
  papeis: string[]
  /** By participant id. */
  pseudonimos: Record<string, string>
  dicionario: DataDictionaryEntry[]
  recodificacoes: CohortRecoding[]
  exclusoes: CohortExclusion[]
  consultas: CohortQuery[]
  consultaAtiva: CohortQuery
  /** The tables of the query in force, in the answers of `get` and `build`. */
  analitica?: { largo: AnalyticTable; readonly longo: AnalyticTable }
  /** In the answer of `build`: what was left out, a sentence each. */
  avisos?: string[]
}

/** As it leaves the back end: with its long lists as JSON text, and without the table that is made of the other. */
export type PackedCohort = Omit<Cohort, 'participantes' | 'analitica'> & {
  participantes: Uint8Array
  largo: Omit<AnalyticTable, 'linhas'> & { linhas: Uint8Array }
}

export interface CohortBuildOptions {
  tabelaClinica?: string
  colunaSitio?: string
  nome?: string
}

/** An edited cohort: what is absent stays as it is, except the site column, whose absence clears it. */
export type CohortPatch = Pick<Cohort, 'id'> &
  Partial<
    Pick<Cohort, 'nome' | 'colunaSitio' | 'dicionario'> & {
      consultaAtiva: Partial<CohortQuery>
      /** New ones may leave out what the back end fills in. */
      exclusoes: (Partial<CohortExclusion> & Pick<CohortExclusion, 'participanteId' | 'motivo'>)[]
      recodificacoes: (Partial<CohortRecoding> & Pick<CohortRecoding, 'variavel' | 'mapa'>)[]
    }
  >

export interface RecodingPreview {
  variavel: string
  variavelDestino: string
  /** Each value of the variable, what it becomes, and how many participants have it. */
  linhas: { de: string | null; para: string | null; n: number }[]
  /** No two values become the same one. */
  injetor: boolean
  naoMapeados: string[]
  nAfetados: number
}

/** Says whose each code of a blind review is. */
export const ARQUIVO_DA_CHAVE = 'chave-da-fila.csv'
