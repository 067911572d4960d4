import { basename } from 'node:path'
import type { CohortParticipant } from '../../shared/cohorts'
import { recusar, t, tn } from '../app'
import { readTable } from '../workspace'
import {
  exigirInteira,
  MAX_LINHAS_TABELA,
  normalizarRotulo,
  type ParticipantTable,
  tabelaPorParticipante,
} from './participant-tables'

export async function lerTabelaClinica(path: string): Promise<ParticipantTable> {
  const read = await readTable(path, MAX_LINHAS_TABELA)
  if (!read.ok) return recusar('erro.coorte.tabela_falhou', { detalhe: read.error }, read.code ?? 'ETABLE')
  exigirInteira(read.data, basename(path))
  const table = await tabelaPorParticipante(read.data)
  return table ?? recusar('erro.coorte.tabela_sem_identificador', undefined, 'ENOID')
}

/** Says which rows and columns were left out. Refuses a table that fits nobody. */
export function conferirTabela(
  { linhas, identificador, repetidas, homonimas }: ParticipantTable,
  participantes: CohortParticipant[],
): string[] {
  const rotulos = new Set(participantes.map(({ id }) => normalizarRotulo(id)))
  const estranhas = [...linhas].filter(([rotulo]) => !rotulos.has(rotulo)).map(([, row]) => row)
  const exemplo = String(estranhas[0]?.[identificador])
  if (estranhas.length === linhas.size) {
    const values = { tabela: exemplo, conjunto: participantes[0]!.id }
    recusar('erro.coorte.tabela_de_outros', values, 'ENOMATCH')
  }
  return [
    ...(estranhas.length ? [tn('aviso.coorte.linhas_de_outros', estranhas.length, { exemplo })] : []),
    ...(repetidas ? [tn('aviso.coorte.linhas_repetidas', repetidas)] : []),
    ...(homonimas.size ? [t('aviso.coorte.colunas_homonimas', { colunas: [...homonimas].join(', ') })] : []),
  ]
}
