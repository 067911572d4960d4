/*
 * Flattens a cohort into rows and columns as a query asks. Columns are settled first, as a list of
 * readers, one for each variable or recoding; each participant is then split into units, and each
 * unit is either turned into a row by those readers or left out with a reason. Column names are
 * built at the end from the same lists, so a change to the order of cells in a row needs the same
 * change in `colunas`.
 */
import { recoder } from '../../shared/cohort-recodings'
import { attributeOf, hasRole, missingTest } from '../../shared/cohort-tables'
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
import { pause } from '../app'

type Reason = Pick<ExcludedUnit, 'motivo' | 'categoria' | 'origem'>

/** A row's unit: a session, or a participant with all of them. */
interface Unit {
  /**
   * Null when the unit is a whole participant.
   */
  sessaoId: string | null
  /** What its first measure says: the session's date, or how many sessions there are. */
  medida: CohortCell
  /**
   * The files of each session by role: one record for a session, as many as there are sessions for
   * a participant.
   */
  arquivos: Record<string, string>[]
  session?: CohortSession
}

/** The table that a query makes of a cohort, in its wide form: a row for each unit, a column for each measure. */
export async function tabelaAnalitica(cohort: Cohort, consulta: CohortQuery): Promise<AnalyticTable> {
  const { unidadeObservacional, incluirExcluidos, variaveis } = consulta
  const bySession = unidadeObservacional === 'sessao'
  // Sorted into a copy, which leaves the cohort as it was.
  const papeis = cohort.papeis.toSorted()
  // Older cohorts may have variables called like the table's own columns.
  const dicionario = cohort.dicionario.filter(
    ({ nome }) => !isOwnColumn(nome, papeis) && (!variaveis.length || variaveis.includes(nome)),
  )
  const recodificacoes = activeRecodings(cohort.recodificacoes).filter(
    ({ variavelDestino }) => !isOwnColumn(variavelDestino, papeis),
  )
  const readers = [
    ...dicionario.map(variableReader),
    ...recodificacoes.map(({ variavel, mapa }) => {
      // Looked up in the whole dictionary, not the filtered one: a recoding needs its source's
      // missing codes even when the query leaves that variable out.
      const entry = cohort.dicionario.find(({ nome }) => nome === variavel)
      const recode = recoder(mapa, entry?.codigosAusencia)
      return (participant: CohortParticipant, session?: CohortSession) =>
        recode(attributeOf(participant, variavel, session))
    }),
  ]
  const reasonFor = activeExclusions(cohort.exclusoes)

  const linhas: CohortCell[][] = []
  const excluidos: ExcludedUnit[] = []
  let nParticipantes = 0
  let nSessoes = 0
  for (const participant of cohort.participantes) {
    const { id, sessoes } = participant
    const pseudonimo = cohort.pseudonimos[id] ?? ''
    // Read once for each participant and shared by the sessions that have no attributes of their
    // own.
    const common = readers.map((read) => read(participant))
    const before = linhas.length
    const units = bySession ? sessoes.map(sessionUnit) : [participantUnit(sessoes)]
    for (const { sessaoId, medida, arquivos, session } of units) {
      // For a participant, a role counts as present when any one session has it.
      const has = (papel: string) => arquivos.some((roles) => hasRole(roles, papel))
      // A decision by somebody comes before missing roles, so a unit has one reason at most.
      const motivo = reasonFor(id, sessaoId) ?? missingRoles(consulta.papeisExigidos, has)
      // Listed as excluded even when `incluirExcluidos` also keeps it in the table, where the last
      // two columns mark it.
      if (motivo) excluidos.push({ participanteId: id, pseudonimo, sessaoId, ...motivo })
      if (motivo && !incluirExcluidos) continue
      const row: CohortCell[] = bySession ? [id, pseudonimo, sessaoId, medida] : [id, pseudonimo, medida]
      for (const papel of papeis) row.push(has(papel) ? 1 : 0)
      const values = session?.atributos ? readers.map((read) => read(participant, session)) : common
      for (const value of values) row.push(value)
      if (incluirExcluidos) row.push(motivo ? 0 : 1, motivo?.motivo ?? null)
      linhas.push(row)
    }
    const shown = linhas.length - before
    if (shown > 0) nParticipantes++
    // With three sessions of which two are shown, a table by session adds 2; a table by
    // participant adds 3 for its single row. `nParticipantes` rises by one in both.
    nSessoes += bySession ? shown : shown * sessoes.length
    await pause.ifDue()
  }
  return {
    consulta,
    formato: 'largo',
    unidadeObservacional,
    colunas: [
      'participante_id',
      'pseudonimo',
      ...(bySession ? ['sessao_id', 'sessao_data'] : ['n_sessoes']),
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

const OWN_COLUMNS = new Set(
  'participante_id pseudonimo sessao_id sessao_data n_sessoes incluido motivo_exclusao'.split(' '),
)

/** Whether the table has a column of this name whatever the participants' own tables say. */
export function isOwnColumn(nome: string, papeis: string[]): boolean {
  // A name such as `tem_x` is taken only while the cohort has a role `x`.
  return OWN_COLUMNS.has(nome) || papeis.some((papel) => nome === `tem_${papel}`)
}

function sessionUnit(session: CohortSession): Unit {
  const { id, data, arquivos } = session
  return { sessaoId: id, medida: data ?? null, arquivos: [arquivos], session }
}

function participantUnit(sessoes: CohortSession[]): Unit {
  return { sessaoId: null, medida: sessoes.length, arquivos: sessoes.map(({ arquivos }) => arquivos) }
}

/** Of those that write into one column, the last. */
function activeRecodings(recodificacoes: CohortRecoding[]): CohortRecoding[] {
  // The map keeps the place of the first and the value of the last: recodings into a, b and again
  // a give the third, then the second.
  const active = recodificacoes.filter(({ ativa }) => ativa)
  return [...new Map(active.map((recoding) => [recoding.variavelDestino, recoding])).values()]
}

/** Reads one variable; what the dictionary calls missing is null. */
function variableReader({ nome, codigosAusencia }: DataDictionaryEntry) {
  // Made once for each variable, not for each cell.
  const isMissing = missingTest(codigosAusencia)
  return (participant: CohortParticipant, session?: CohortSession): CohortCell => {
    const value = attributeOf(participant, nome, session)
    return value === null || isMissing(value) ? null : value
  }
}

/** Why a unit is out by somebody's decision: of the exclusions that fit it, the participant's own and the last. */
function activeExclusions(exclusoes: CohortExclusion[]) {
  // An exclusion of all of p1 has the key "p1/", one of its session s1 "p1/s1".
  const unidade = (participanteId: string, sessaoId: string | null) => `${participanteId}/${sessaoId ?? ''}`
  const found = new Map<string, Reason>()
  for (const { ativa, participanteId, sessaoId, motivo, categoria } of exclusoes) {
    // A later exclusion with the same key replaces the earlier one.
    if (ativa) found.set(unidade(participanteId, sessaoId), { motivo, categoria, origem: 'exclusao' })
  }
  // When the unit is a participant, both keys are the same, so an exclusion of a single session
  // doesn't take the participant out.
  return (participanteId: string, sessaoId: string | null): Reason | undefined =>
    found.get(unidade(participanteId, null)) ?? found.get(unidade(participanteId, sessaoId))
}

function missingRoles(required: string[], has: (papel: string) => boolean): Reason | undefined {
  const missing = required.filter((papel) => !has(papel))
  if (missing.length === 0) return undefined
  // With roles a and b missing, the reason reads "a, b".
  return { motivo: missing.join(', '), categoria: 'ausente', origem: 'papel-ausente' }
}
