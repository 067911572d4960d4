import type { Cohort, PackedCohort } from '../../shared/cohorts'
import { pause } from '../app'
import { tabelaAnalitica } from './analytic-table'
import { obter } from './records'

const PIECE = 200

/** Null when there is no such cohort. */
export async function obterComTabelas(id: string): Promise<PackedCohort | null> {
  const cohort = await obter(id)
  return cohort && packCohort(cohort)
}

/** A cohort with the table of the query in force, as the page gets them. */
export async function packCohort({ analitica, participantes, ...cohort }: Cohort): Promise<PackedCohort> {
  const { linhas, ...largo } = await tabelaAnalitica({ ...cohort, participantes }, cohort.consultaAtiva)
  return {
    ...cohort,
    participantes: await jsonOf(participantes),
    largo: { ...largo, linhas: await jsonOf(linhas) },
  }
}

/** The bridge would write a long list at once, and every other request would wait for that. */
async function jsonOf(list: unknown[]): Promise<Uint8Array> {
  const pieces = [Buffer.from('[')]
  for (let i = 0; i < list.length; i += PIECE) {
    const items = JSON.stringify(list.slice(i, i + PIECE)).slice(1, -1)
    pieces.push(Buffer.from(i === 0 ? items : `,${items}`))
    await pause.ifDue()
  }
  return Buffer.concat([...pieces, Buffer.from(']')])
}
