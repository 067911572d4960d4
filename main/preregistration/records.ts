export type Scalar = string | number | boolean

export interface PlanHypothesis {
  id: string
  texto: string
  tipo: 'confirmatoria' | 'exploratoria'
  /** An outcome of the same content, or empty. */
  desfecho: string
  direcao: 'maior' | 'menor' | 'diferente'
}

export interface PlanOutcome {
  id: string
  nome: string
  papel: 'primario' | 'secundario'
  medida: string
  unidade: string
}

export interface PlanExclusion {
  criterio: string
  motivo: string
}

export interface TestFamily {
  id: string
  descricao: string
  correcao: 'bonferroni' | 'holm' | 'bh' | 'nenhuma'
  nTestes: number | null
}

export interface MultiverseAxis {
  /** The card parameter that varies. */
  nome: string
  rotulo: string
  valores: Scalar[]
}

/** The analysis choices of a plan: every universe is one combination of the axes' values. */
export interface Multiverse {
  scriptId: string
  /** Which card input each file role feeds. */
  mapeamento: Record<string, string>
  base: Record<string, Scalar>
  eixos: MultiverseAxis[]
  /** The value of each axis in the universe that counts as confirmatory. */
  confirmatoria: Record<string, Scalar>
}

export interface PlanContent {
  titulo: string
  hipoteses: PlanHypothesis[]
  desfechos: PlanOutcome[]
  exclusoes: PlanExclusion[]
  familias: TestFamily[]
  multiverso: Multiverse | null
  notas: string
}

export interface Seal {
  algoritmo: 'sha-256'
  versao: 1
  hash: string
  seladoEm: string
  /** The hash of the seal before it; null in a plan's own. */
  encadeadoDe: string | null
}

/** One side is empty when the item was added or removed. */
export interface PlanChange {
  campo: string
  de: string
  para: string
}

export interface AmendmentBody {
  indice: number
  justificativa: string
  autor: string | null
  alteracoes: PlanChange[]
  conteudo: PlanContent
}

export interface Amendment extends AmendmentBody {
  criadaEm: string
  selo: Seal
}

/** A batch that was run for a plan. */
export interface PlanRun {
  batchId: string
  scriptId: string
  iniciadaEm: string
  especificacao: Record<string, Scalar> | null
  desfecho: string | null
}

export interface PreRegistrationPlan {
  id: string
  projectId: string
  criadoEm: string
  atualizadoEm: string
  estado: 'rascunho' | 'selado'
  conteudo: PlanContent
  selo: Seal | null
  emendas: Amendment[]
  execucoes: PlanRun[]
}

/** A sealed plan as others get it. */
export interface SealedPlanDocument {
  formato: 'trevalion-pre-registro'
  versao: 1
  planoId: string
  projectId: string
  criadoEm: string
  conteudo: PlanContent
  selo: Seal
  emendas: Amendment[]
}

export interface SealBreak {
  onde: 'plano' | 'emenda'
  indice: number
  /** What a seal covers was changed, or an amendment doesn't follow the seal before it. */
  tipo: 'conteudo' | 'corrente'
  esperado: string
  encontrado: string
}

export interface SealCheckResult {
  ok: boolean
  planoId: string
  hash: string
  seladoEm: string
  ultimaEmendaEm: string | null
  emendas: number
  quebra: SealBreak | null
  mensagem: string
}
