import { basename } from 'node:path'
import type { CohortParticipant } from '../../shared/cohorts'
import { recusar, t, tn } from '../app'
import { readTable } from '../workspace'
import {
  MAX_LINHAS_TABELA,
  normalizarRotulo,
  type ParticipantTable,
  requireWhole,
  tabelaPorParticipante,
} from './participant-tables'

export async function readClinicalTable(path: string): Promise<ParticipantTable> {
  const read = await readTable(path, MAX_LINHAS_TABELA)
  if (!read.ok) return recusar('erro.coorte.tabela_falhou', { detalhe: read.error }, read.code ?? 'ETABLE')
  requireWhole(read.data, basename(path))
  const table = await tabelaPorParticipante(read.data)
  return table ?? recusar('erro.coorte.tabela_sem_identificador', undefined, 'ENOID')
}

/** Says which rows and columns were left out. Refuses a table that fits nobody. */
export function checkTable(
  { linhas, identificador, repeated, namesakes }: ParticipantTable,
  participantes: CohortParticipant[],
): string[] {
  const rotulos = new Set(participantes.map(({ id }) => normalizarRotulo(id)))
  const strangers = [...linhas].filter(([rotulo]) => !rotulos.has(rotulo)).map(([, row]) => row)
  const exemplo = String(strangers[0]?.[identificador])
  if (strangers.length === linhas.size) {
    const values = { tabela: exemplo, conjunto: participantes[0]!.id }
    recusar('erro.coorte.tabela_de_outros', values, 'ENOMATCH')
  }
  return [
    ...(strangers.length ? [tn('aviso.coorte.linhas_de_outros', strangers.length, { exemplo })] : []),
    ...(repeated ? [tn('aviso.coorte.linhas_repetidas', repeated)] : []),
    ...(namesakes.size ? [t('aviso.coorte.colunas_homonimas', { colunas: [...namesakes].join(', ') })] : []),
  ]
}
