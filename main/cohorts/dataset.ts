import { basename, join } from 'node:path'
import type { CohortParticipant, CohortSession } from '../../shared/cohorts'
import type { BidsDataset, BidsSubject } from '../../shared/workspace'
import { log, numero, pause, recusar, t, tn } from '../app'
import { scanBids } from '../workspace'
import { lerSessionsTsv, MAX_LINHAS_TABELA, requireWhole } from './participant-tables'
import { papeisDaSessao } from './roles'

const MAX_PARTICIPANTES = 20_000
const MAX_ARQUIVOS = 500_000

/** The whole of a dataset: a part of it would pass for all. */
export async function readDataset(root: string): Promise<BidsDataset> {
  const scanned = await scanBids(root, { files: MAX_ARQUIVOS, participants: MAX_LINHAS_TABELA })
  if (!scanned.ok) {
    return recusar('erro.coorte.bids_falhou', { detalhe: scanned.error }, scanned.code ?? 'EBIDS')
  }
  const dataset = scanned.data
  if (dataset.cut) recusar('erro.coorte.arquivos_demais', { limite: numero(MAX_ARQUIVOS) }, 'ELIMIT')
  if (dataset.subjects.length === 0) recusar('erro.coorte.sem_participantes', undefined, 'EEMPTY')
  if (dataset.participantsTsv) requireWhole(dataset.participantsTsv, 'participants.tsv')
  return dataset
}

/** What a cohort of the dataset lacks: `leftOut` are files like others of their session. */
export function datasetWarnings({ subjects, truncated }: BidsDataset, leftOut: string[]): string[] {
  const avisos = truncated ? [t('aviso.coorte.arquivos_nao_lidos')] : []
  if (subjects.length > MAX_PARTICIPANTES) {
    log.warn(
      `[coorte] mais de ${MAX_PARTICIPANTES} participantes; a coorte foi cortada em ${MAX_PARTICIPANTES}`,
    )
    const values = { limite: numero(MAX_PARTICIPANTES), total: numero(subjects.length) }
    avisos.push(t('aviso.coorte.participantes_demais', values))
  }
  if (leftOut.length > 0) {
    avisos.push(tn('aviso.coorte.arquivos_iguais', leftOut.length, { exemplo: basename(leftOut[0]!) }))
  }
  return avisos
}

/**
 * The dataset's participants and their files; what the tables say of them comes later. Files that have no role beside
 * others go to `leftOut`.
 */
export async function participantsOf(
  { rootPath, subjects }: BidsDataset,
  leftOut: string[],
): Promise<CohortParticipant[]> {
  const participantes: CohortParticipant[] = []
  for (const subject of subjects.slice(0, MAX_PARTICIPANTES)) {
    const sessoes = await sessionsOf(subject, join(rootPath, subject.id), leftOut)
    participantes.push({ id: subject.id, atributos: {}, sessoes })
    await pause.ifDue()
  }
  return participantes
}

/** The named sessions; of a subject without any, the files that stand outside session folders. */
async function sessionsOf(
  { id, sessions }: BidsSubject,
  folder: string,
  leftOut: string[],
): Promise<CohortSession[]> {
  const named = sessions.filter(({ id }) => id !== null)
  if (named.length === 0) {
    return sessions.map(({ files }) => ({ id: null, arquivos: papeisDaSessao(files, leftOut) }))
  }
  const table = join(folder, `${id}_sessions.tsv`)
  const hasTable = sessions.some(({ files }) => files.some(({ path }) => path === table))
  const dates = hasTable ? await lerSessionsTsv(table) : null
  return named.map(({ id, files }) => {
    const data = dates?.get(id!)
    return { id, arquivos: papeisDaSessao(files, leftOut), ...(data ? { data } : {}) }
  })
}
