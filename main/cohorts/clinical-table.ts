import { basename } from 'node:path'
import type { CohortParticipant } from '../../shared/cohorts'
import { recusar, t, tn } from '../app'
import { readTable } from '../workspace'
import { labelsOf, normalizarRotulo, withoutZeros } from './identifiers'
import {
  MAX_LINHAS_TABELA,
  type ParticipantTable,
  requireWhole,
  type TableUse,
  tabelaPorParticipante,
} from './participant-tables'

export async function readClinicalTable(
  path: string,
  use: Omit<TableUse, 'arquivo'>,
): Promise<ParticipantTable> {
  const read = await readTable(path, MAX_LINHAS_TABELA)
  if (!read.ok) return recusar('erro.coorte.tabela_falhou', { detalhe: read.error }, read.code ?? 'ETABLE')
  const arquivo = basename(path)
  requireWhole(read.data, arquivo)
  const table = await tabelaPorParticipante(read.data, { ...use, arquivo })
  return table ?? recusar('erro.coorte.tabela_sem_identificador', undefined, 'ENOID')
}

/** Refuses a table that fits nobody, and says how many rows speak of people whom the project doesn't know. */
export function requireAcquainted(table: ParticipantTable, participantes: CohortParticipant[]): string[] {
  const strangers = strangersIn(table, participantes)
  if (strangers.length === table.linhas.size) {
    const values = { tabela: strangers[0]!.exemplo, conjunto: participantes[0]!.id }
    recusar('erro.coorte.tabela_de_outros', values, 'ENOMATCH')
  }
  const unknown = strangers.filter(({ conjunto }) => !conjunto)
  return unknown.length ? [tn('aviso.coorte.linhas_de_outros', unknown.length, unknown[0])] : []
}

/** Says what else of a table was left out, and what to do where that is a slip. */
export function tableWarnings(table: ParticipantTable, participantes: CohortParticipant[]): string[] {
  const { arquivo, identificador, repeated, namesakes } = table
  const { overruled, name } = identificador
  const withoutZeros = strangersIn(table, participantes).filter(({ conjunto }) => conjunto)
  return [
    ...(overruled ? [t('aviso.coorte.id_preterido', { arquivo, coluna: name, id: overruled })] : []),
    ...(withoutZeros.length
      ? [tn('aviso.coorte.zeros_perdidos', withoutZeros.length, { arquivo, ...withoutZeros[0] })]
      : []),
    ...(repeated ? [tn('aviso.coorte.linhas_repetidas', repeated, { arquivo })] : []),
    ...(namesakes.size
      ? [t('aviso.coorte.colunas_homonimas', { arquivo, colunas: [...namesakes].join(', ') })]
      : []),
  ]
}

/** Rows of people who are not in the project; `conjunto` is whom they mean when a spreadsheet dropped zeros. */
function strangersIn({ linhas, identificador }: ParticipantTable, participantes: CohortParticipant[]) {
  const people = labelsOf(participantes)
  const numbered = new Map(participantes.map(({ id }) => [withoutZeros(normalizarRotulo(id)), id]))
  return [...linhas].flatMap(([rotulo, row]) =>
    people.has(rotulo)
      ? []
      : [{ exemplo: String(row[identificador.column]), conjunto: numbered.get(withoutZeros(rotulo)) ?? '' }],
  )
}
