import { recodificar, valorEmTexto } from '../../shared/cohort-recodings'
import { atributoDe } from '../../shared/cohort-tables'
import type {
  AnalyticTable,
  Cohort,
  CohortCell,
  CohortExclusion,
  CohortParticipant,
  CohortQuery,
  CohortRecoding,
  CohortSession,
  DataDictionaryEntry,
  ExcludedUnit,
} from '../../shared/cohorts'
import { numberIn } from '../../shared/values'
import { pause } from '../app'

type Motivo = Pick<ExcludedUnit, 'motivo' | 'categoria' | 'origem'>

/** A row's unit: a session, or a participant with all of them. */
interface Unidade {
  sessaoId: string | null
  /** What its first measure says: the session's date, or how many sessions there are. */
  medida: CohortCell
  arquivos: Record<string, string>[]
}

/** The table that a query makes of a cohort, in its wide form: a row for each unit, a column for each measure. */
export async function tabelaAnalitica(cohort: Cohort, consulta: CohortQuery): Promise<AnalyticTable> {
  const { unidadeObservacional, incluirExcluidos, variaveis } = consulta
  const porSessao = unidadeObservacional === 'sessao'
  const papeis = cohort.papeis.toSorted()
  const dicionario = cohort.dicionario.filter(({ nome }) => !variaveis.length || variaveis.includes(nome))
  const recodificacoes = recodificacoesEmVigor(cohort.recodificacoes)
  const readers = [
    ...dicionario.map(leitorDaVariavel),
    ...recodificacoes.map(
      ({ variavel, mapa }) =>
        (participant: CohortParticipant) =>
          recodificar(valorEmTexto(atributoDe(participant, variavel)), mapa),
    ),
  ]
  const motivoDe = exclusoesAtivas(cohort.exclusoes)

  const linhas: CohortCell[][] = []
  const excluidos: ExcludedUnit[] = []
  let nParticipantes = 0
  let nSessoes = 0
  for (const participant of cohort.participantes) {
    const { id, sessoes } = participant
    const pseudonimo = cohort.pseudonimos[id] ?? ''
    const values = readers.map((read) => read(participant))
    const before = linhas.length
    const unidades = porSessao ? sessoes.map(daSessao) : [doParticipante(sessoes)]
    for (const { sessaoId, medida, arquivos } of unidades) {
      const tem = (papel: string) => arquivos.some((roles) => Object.hasOwn(roles, papel))
      const motivo = motivoDe(id, sessaoId) ?? papeisAusentes(consulta.papeisExigidos, tem)
      if (motivo) excluidos.push({ participanteId: id, pseudonimo, sessaoId, ...motivo })
      if (motivo && !incluirExcluidos) continue
      const row: CohortCell[] = porSessao ? [id, pseudonimo, sessaoId, medida] : [id, pseudonimo, medida]
      for (const papel of papeis) row.push(tem(papel) ? 1 : 0)
      for (const value of values) row.push(value)
      if (incluirExcluidos) row.push(motivo ? 0 : 1, motivo?.motivo ?? null)
      linhas.push(row)
    }
    const shown = linhas.length - before
    if (shown > 0) nParticipantes++
    nSessoes += porSessao ? shown : shown * sessoes.length
    await pause.ifDue()
  }
  return {
    consulta,
    formato: 'largo',
    unidadeObservacional,
    colunas: [
      'participante_id',
      'pseudonimo',
      ...(porSessao ? ['sessao_id', 'sessao_data'] : ['n_sessoes']),
      ...papeis.map((papel) => `tem_${papel}`),
      ...dicionario.map(({ nome }) => nome),
      ...recodificacoes.map(({ variavelDestino }) => variavelDestino),
      ...(incluirExcluidos ? ['incluido', 'motivo_exclusao'] : []),
    ],
    linhas,
    nUnidades: linhas.length,
    nParticipantes,
    nSessoes,
    excluidos,
    papeis,
    geradaEm: new Date().toISOString(),
  }
}

function daSessao({ id, data, arquivos }: CohortSession): Unidade {
  return { sessaoId: id, medida: data ?? null, arquivos: [arquivos] }
}

function doParticipante(sessoes: CohortSession[]): Unidade {
  return { sessaoId: null, medida: sessoes.length, arquivos: sessoes.map(({ arquivos }) => arquivos) }
}

/** Of those that write into one column, the last. */
function recodificacoesEmVigor(recodificacoes: CohortRecoding[]): CohortRecoding[] {
  const active = recodificacoes.filter(({ ativa }) => ativa)
  return [...new Map(active.map((recoding) => [recoding.variavelDestino, recoding])).values()]
}

/** Reads one variable; what the dictionary calls missing is null. */
function leitorDaVariavel({ nome, codigosAusencia }: DataDictionaryEntry) {
  const missing = new Set(codigosAusencia.map((codigo) => codigo.toLowerCase()))
  const missingNumbers = new Set(codigosAusencia.map(numberIn))
  return (participant: CohortParticipant): CohortCell => {
    const value = atributoDe(participant, nome)
    const isMissing =
      typeof value === 'string' ? missing.has(value.trim().toLowerCase()) : missingNumbers.has(value)
    return isMissing ? null : value
  }
}

/** Why a unit is out by somebody's decision: of the exclusions that fit it, the participant's own and the last. */
function exclusoesAtivas(exclusoes: CohortExclusion[]) {
  const unidade = (participanteId: string, sessaoId: string | null) => `${participanteId}/${sessaoId ?? ''}`
  const found = new Map<string, Motivo>()
  for (const { ativa, participanteId, sessaoId, motivo, categoria } of exclusoes) {
    if (ativa) found.set(unidade(participanteId, sessaoId), { motivo, categoria, origem: 'exclusao' })
  }
  return (participanteId: string, sessaoId: string | null): Motivo | undefined =>
    found.get(unidade(participanteId, null)) ?? found.get(unidade(participanteId, sessaoId))
}

function papeisAusentes(exigidos: string[], tem: (papel: string) => boolean): Motivo | undefined {
  const missing = exigidos.filter((papel) => !tem(papel))
  if (missing.length === 0) return undefined
  return { motivo: missing.join(', '), categoria: 'ausente', origem: 'papel-ausente' }
}
