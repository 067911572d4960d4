import type { Cohort, CohortQuery, CohortSummary } from '../../shared/cohorts'
import { messageOf } from '../../shared/result'
import { log } from '../app'
import { abrirJornal, apagarJornal, listarJornais } from './journal'
import { pseudonymsOf } from './pseudonyms'
import { type CohortState, reduzir } from './state'

/** The cohorts of a project, or all; the one that changed last comes first. */
export async function listar(projectId = ''): Promise<CohortSummary[]> {
  const found: CohortSummary[] = []
  for (const id of listarJornais()) {
    const state = await estadoDe(id)
    if (state && (!projectId || state.projectId === projectId)) found.push(resumo(state))
  }
  return found.sort((a, b) =>
    a.atualizadaEm < b.atualizadaEm ? 1 : a.atualizadaEm > b.atualizadaEm ? -1 : 0,
  )
}

export async function obter(id: string): Promise<Cohort | null> {
  const state = await estadoDe(id)
  return state && montarCoorte(state)
}

/** Null for a cohort that doesn't exist or was removed. */
async function estadoDe(id: string): Promise<CohortState | null> {
  const state = reduzir(await abrirJornal(id))
  return state?.removida ? null : state
}

async function montarCoorte(state: CohortState): Promise<Cohort> {
  const { sal, execucoes, removida, ...cohort } = state
  return { ...cohort, pseudonimos: await pseudonymsOf(state), consultaAtiva: activeQueryOf(state) }
}

/** The query in force. */
export function activeQueryOf({ id, criadaEm, consultas, participantes }: CohortState): CohortQuery {
  return consultas.at(-1) ?? firstQuery(id, criadaEm, participantes)
}

/** Asks for all that a cohort has. */
export function firstQuery(
  id: string,
  criadaEm: string,
  participantes: Cohort['participantes'],
): CohortQuery {
  const hasSessions = participantes.some(({ sessoes }) => sessoes.some(({ id }) => id))
  return {
    id: `consulta-${id}`,
    versao: 1,
    criadaEm,
    unidadeObservacional: hasSessions ? 'sessao' : 'participante',
    papeisExigidos: [],
    variaveis: [],
    incluirExcluidos: false,
  }
}

export function resumo(
  cohort: Omit<CohortSummary, 'nParticipantes' | 'nSessoes'> & Pick<Cohort, 'participantes'>,
) {
  const { id, nome, projectId, participantes, colunas, atualizadaEm } = cohort
  const nSessoes = participantes.reduce((sum, { sessoes }) => sum + sessoes.length, 0)
  return { id, nome, projectId, nParticipantes: participantes.length, nSessoes, colunas, atualizadaEm }
}

/** Answers whether there was such a cohort and it is gone. Its journal stays on the disk, under another name. */
export async function remover(id: string): Promise<boolean> {
  const journal = await abrirJornal(id)
  const state = reduzir(journal)
  if (!state || state.removida) return false
  let marked = true
  try {
    journal.acrescentarVarios([{ tipo: 'coorte-removida', dados: {} }])
  } catch (error) {
    marked = false
    log.warn('[coorte] não foi possível marcar a remoção', id, messageOf(error))
  }
  return apagarJornal(id) || marked
}
