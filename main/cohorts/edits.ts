import { randomUUID } from 'node:crypto'
import {
  CATEGORIAS,
  type CohortExclusion,
  type CohortPatch,
  type CohortQuery,
  type CohortRecoding,
  type CohortSummary,
  MAX_COHORT_NAME,
  MAX_EXCLUSION_REASON,
} from '../../shared/cohorts'
import type { IpcResult } from '../../shared/result'
import { isRecord, lista, trimmed } from '../../shared/values'
import { diskReason, envelope, recusar } from '../app'
import { isOwnColumn } from './analytic-table'
import { abrirJornal, type JornalInterno, type NewEvent } from './journal'
import { activeQueryOf, resumo } from './records'
import { type CohortState, reduzir, texts } from './state'

/** A cohort as a view holds it. Nothing in it has been checked. */
type Patch = { [K in keyof CohortPatch]?: unknown }

/** Registers what an edited cohort changes: all of it, or nothing when a part is refused. */
export function salvar(patch: unknown): Promise<IpcResult<CohortSummary>> {
  return envelope(async () => {
    if (!isRecord(patch) || typeof patch.id !== 'string')
      recusar('erro.coorte.nao_encontrada', undefined, 'EINVAL')
    const journal = await abrirJornal(patch.id)
    gravar(journal, changes(existingState(journal), patch))
    return resumo(existingState(journal))
  })
}

/** The state of a journal whose cohort is there. */
export function existingState(journal: JornalInterno): CohortState {
  const state = reduzir(journal)
  return state && !state.removida ? state : recusar('erro.coorte.nao_encontrada', undefined, 'ENOENT')
}

export function gravar(journal: JornalInterno, novos: NewEvent[]): void {
  try {
    journal.acrescentarVarios(novos)
  } catch (error) {
    recusar('erro.coorte.gravacao_falhou', { detalhe: diskReason(error) }, 'EIO')
  }
}

function changes(state: CohortState, patch: Patch): NewEvent[] {
  return [
    ...renamed(state, patch),
    ...sitio(state, patch),
    ...dicionario(state, patch),
    ...registros('recodificacao', state.recodificacoes, patch.recodificacoes, (item) =>
      normalizarRecodificacao(state, item),
    ),
    ...registros('exclusao', state.exclusoes, patch.exclusoes, (item) => normalizarExclusao(state, item)),
    ...consulta(state, patch),
  ]
}

function renamed(state: CohortState, patch: Patch): NewEvent[] {
  const nome = trimmed(patch.nome).slice(0, MAX_COHORT_NAME)
  return nome && nome !== state.nome ? [{ tipo: 'coorte-renomeada', dados: { nome } }] : []
}

function sitio(state: CohortState, patch: Patch): NewEvent[] {
  const colunaSitio = trimmed(patch.colunaSitio) || null
  return colunaSitio === state.colunaSitio ? [] : [{ tipo: 'sitio-definido', dados: { colunaSitio } }]
}

function dicionario(state: CohortState, { dicionario }: Patch): NewEvent[] {
  if (!Array.isArray(dicionario) || sameJson(dicionario, state.dicionario)) return []
  // The tables are made with it: one that they can't read would keep the cohort from opening ever again.
  if (!dicionario.every(isVariable)) recusar('erro.ipc.pedido_invalido')
  return [{ tipo: 'dicionario-definido', dados: { dicionario } }]
}

function isVariable(entry: unknown): boolean {
  const isText = (value: unknown) => typeof value === 'string'
  return (
    isRecord(entry) &&
    isText(entry.nome) &&
    Array.isArray(entry.codigosAusencia) &&
    entry.codigosAusencia.every(isText)
  )
}

/** New ones are registered; of those that are, only whether they are in force can change. */
function registros(
  tipo: 'exclusao' | 'recodificacao',
  current: { id: string; ativa: boolean }[],
  items: unknown,
  normalizar: (item: Record<string, unknown>) => object,
): NewEvent[] {
  const known = new Map<unknown, boolean>(current.map(({ id, ativa }) => [id, ativa]))
  return lista(items)
    .filter(isRecord)
    .flatMap((item): NewEvent[] => {
      const { id, ativa } = item
      if (!known.has(id)) return [{ tipo: `${tipo}-registrada`, dados: { [tipo]: normalizar(item) } }]
      if (known.get(id) === ativa) return []
      return [{ tipo: `${tipo}-${ativa === true ? 'restaurada' : 'revogada'}`, dados: { id } }]
    })
}

export function requireParticipant({ participantes }: CohortState, participanteId: unknown): void {
  if (!participantes.some(({ id }) => id === participanteId)) {
    recusar('erro.coorte.participante_desconhecido', undefined, 'ENOENT')
  }
}

function normalizarRecodificacao(
  { colunas, papeis }: CohortState,
  item: Record<string, unknown>,
): CohortRecoding {
  const variavel = String(item.variavel ?? '')
  const variavelDestino = trimmed(item.variavelDestino) || `${variavel}_rec`
  // Of two columns with one name, an analysis would read the values as they were.
  if (colunas.includes(variavelDestino) || isOwnColumn(variavelDestino, papeis)) {
    recusar('erro.coorte.coluna_existente', { coluna: variavelDestino }, 'EEXIST')
  }
  const pairs = Object.entries(isRecord(item.mapa) ? item.mapa : {})
  return {
    id: trimmed(item.id) || `rec-${randomUUID()}`,
    variavel,
    variavelDestino,
    mapa: Object.fromEntries(pairs.filter((pair): pair is [string, string] => typeof pair[1] === 'string')),
    ...(typeof item.motivo === 'string' ? { motivo: item.motivo.slice(0, MAX_EXCLUSION_REASON) } : {}),
    criadaEm: new Date().toISOString(),
    ativa: item.ativa !== false,
  }
}

function normalizarExclusao(state: CohortState, item: Record<string, unknown>): CohortExclusion {
  const motivo = trimmed(item.motivo)
  if (!motivo) recusar('erro.coorte.motivo_obrigatorio', undefined, 'EMOTIVO')
  requireParticipant(state, item.participanteId)
  return {
    id: trimmed(item.id) || `exc-${randomUUID()}`,
    participanteId: item.participanteId as string,
    sessaoId: typeof item.sessaoId === 'string' && item.sessaoId ? item.sessaoId : null,
    motivo: motivo.slice(0, MAX_EXCLUSION_REASON),
    categoria: CATEGORIAS.find((name) => name === item.categoria) ?? 'outra',
    criadaEm: new Date().toISOString(),
    ativa: item.ativa !== false,
  }
}

/** Each change of the query is a new version; the earlier ones stay. */
function consulta(state: CohortState, { consultaAtiva: asked }: Patch): NewEvent[] {
  if (!isRecord(asked)) return []
  const last = state.consultas.at(-1)
  const current = activeQueryOf(state)
  const pergunta = questionOf(asked, current)
  if (last && sameJson(pergunta, questionOf({}, last))) return []
  const id = `consulta-${randomUUID()}`
  const consulta = { id, versao: (last?.versao ?? 0) + 1, criadaEm: new Date().toISOString(), ...pergunta }
  return [{ tipo: 'consulta-registrada', dados: { consulta } }]
}

/** What is asked for; where that says nothing, what was asked for before. */
function questionOf(asked: Record<string, unknown>, before: CohortQuery) {
  const { unidadeObservacional: unit, papeisExigidos, variaveis, incluirExcluidos } = asked
  return {
    unidadeObservacional: unit === 'participante' || unit === 'sessao' ? unit : before.unidadeObservacional,
    papeisExigidos: Array.isArray(papeisExigidos) ? texts(papeisExigidos) : before.papeisExigidos,
    variaveis: Array.isArray(variaveis) ? texts(variaveis) : before.variaveis,
    incluirExcluidos: typeof incluirExcluidos === 'boolean' ? incluirExcluidos : before.incluirExcluidos,
  }
}

function sameJson(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b)
}
