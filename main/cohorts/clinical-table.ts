import { basename } from 'node:path'
import type { CohortParticipant } from '../../shared/cohorts'
import type { TableData } from '../../shared/workspace'
import { pause, recusar, t, tn } from '../app'
import { readTable } from '../workspace'
import {
  MAX_LINHAS_TABELA,
  type ParticipantTable,
  requireWhole,
  type TableUse,
  tabelaPorParticipante,
} from './participant-tables'
import { rowsOfVisit } from './told'
import type { Doubt } from './which-visit'
import { columnsOfPeople, isCalledAsPeople } from './whose-row'

/** That a warning names. */
const SHOWN_VISITS = 20
/** What tells the rows of a visit apart, where its forms were filled in several times. */
const REPEATS = /^redcap_repeat_/

export async function readClinicalTable(
  path: string,
  use: Omit<TableUse, 'arquivo'>,
): Promise<ParticipantTable> {
  const read = await readTable(path, MAX_LINHAS_TABELA, true)
  if (!read.ok) return recusar('erro.coorte.tabela_falhou', { detalhe: read.error }, read.code ?? 'ETABLE')
  const arquivo = basename(path)
  requireWhole(read.data, arquivo)
  const table = await tabelaPorParticipante(read.data, { ...use, arquivo })
  return table ?? refuseStrangers(read.data, use.participantes)
}

/** Says how the table calls people, where that can be told, and how the project does. */
function refuseStrangers(table: TableData, [first]: CohortParticipant[]): never {
  const column = columnsOfPeople(table)[0] ?? -1
  const tabela = table.rows.map((row) => row[column] ?? null).find((cell) => cell !== null)
  if (tabela === undefined) return recusar('erro.coorte.tabela_sem_identificador', undefined, 'ENOID')
  return recusar('erro.coorte.tabela_de_outros', { tabela: String(tabela), conjunto: first!.id }, 'ENOMATCH')
}

/** Says how many rows speak of people whom the project doesn't know. */
export function strangerWarnings({ strangers }: ParticipantTable): string[] {
  const [exemplo] = strangers
  return exemplo === undefined ? [] : [tn('aviso.coorte.linhas_de_outros', strangers.size, { exemplo })]
}

/** Says what else of a table was left out or had to be found out, and what to do where that is a slip. */
export async function tableWarnings(
  participantTable: ParticipantTable,
  participantes: CohortParticipant[],
): Promise<string[]> {
  const { arquivo, table, owners, visits, order, linhas, namesakes, nameless } = participantTable
  const coluna = table.columns[owners.column]!
  const [called] = columnsOfPeople(table)
  const overruled = owners.doubted === null && !isCalledAsPeople(coluna) && called !== undefined
  const [doubtful] = owners.alike
  const several = visits ? [] : [...linhas].filter(([, rows]) => rows.length > 1)
  const untold = several.filter(([place]) => order !== null || participantes[place]!.sessoes.length > 1)
  const primeira =
    order === null
      ? t('aviso.coorte.primeira_linha')
      : t('aviso.coorte.primeira_visita', { coluna: table.columns[order]! })
  const contrary = untold.length ? null : await contraryRows(participantTable)
  const repeated = nameless + (contrary?.count ?? 0)
  const colunas = contrary?.columns.length ? ` (${listed(contrary.columns)})` : ''
  return [
    ...(owners.doubted === null
      ? []
      : [t('aviso.coorte.id_pode_numerar', { arquivo, coluna, id: table.columns[owners.doubted]! })]),
    ...(overruled ? [t('aviso.coorte.id_preterido', { arquivo, coluna, id: table.columns[called]! })] : []),
    ...(doubtful
      ? [
          tn('aviso.coorte.codigos_parecidos', owners.alike.length, {
            arquivo,
            pessoa: participantes[doubtful.person]!.id,
            codigos: doubtful.texts.map((text) => `"${text}"`).join(', '),
          }),
        ]
      : []),
    ...(owners.below ? [tn('aviso.coorte.celulas_mescladas', owners.below, { arquivo, coluna })] : []),
    ...(untold.length ? [tn('aviso.coorte.visitas_sem_coluna', untold.length, { arquivo, primeira })] : []),
    ...(visits?.doubt
      ? [
          t('aviso.coorte.visitas_pareadas', {
            arquivo,
            coluna: table.columns[visits.column]!,
            pares: pairsIn(visits.doubt),
          }),
        ]
      : []),
    ...(repeated ? [tn('aviso.coorte.linhas_repetidas', repeated, { arquivo, colunas })] : []),
    ...(namesakes.size
      ? [t('aviso.coorte.colunas_homonimas', { arquivo, colunas: [...namesakes].join(', ') })]
      : []),
  ]
}

function pairsIn(doubt: Doubt): string {
  if (doubt === 'each person') return t('aviso.coorte.visitas_de_cada_pessoa')
  if (doubt === 'nearest day') return t('aviso.coorte.visitas_mais_proximas')
  const pairs = doubt.pairs.map(({ visit, session }) =>
    t('aviso.coorte.visita_e_sessao', { visita: visit, sessao: session }),
  )
  const visitas = listed(doubt.visits.map((visit) => `"${visit}"`))
  const sessoes = listed(doubt.sessions)
  return [
    ...(pairs.length ? [listed(pairs)] : []),
    ...(visitas ? [t('aviso.coorte.visitas_sem_exame', { visitas })] : []),
    ...(sessoes ? [t('aviso.coorte.sessoes_sem_linha', { sessoes })] : []),
  ].join('; ')
}

function listed(names: string[]): string {
  return names.slice(0, SHOWN_VISITS).join(', ') + (names.length > SHOWN_VISITS ? '…' : '')
}

/** Rows that hold another value than the first of the same visit that holds any, and the columns where they do. */
async function contraryRows(table: ParticipantTable): Promise<{ count: number; columns: string[] }> {
  const { rows } = table.table
  const told = [...table.colunas].filter(([name]) => !REPEATS.test(name))
  const columns = new Set<string>()
  let count = 0
  for (const own of table.linhas.values()) {
    for (const row of own.length > 1 ? own : []) {
      const visit = rowsOfVisit(table, own, row)
      if (visit.length < 2) continue
      await pause.ifDue()
      const contrary = told.filter(([, column]) => {
        const first = visit.map((one) => rows[one]![column]).find((cell) => cell !== null)
        return (rows[row]![column] ?? first) !== first
      })
      if (contrary.length > 0) count++
      for (const [name] of contrary) columns.add(name)
    }
  }
  return { count, columns: [...columns] }
}
