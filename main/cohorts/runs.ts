import type { CohortRunLink } from '../../shared/cohorts'
import type { IpcResult } from '../../shared/result'
import { trimmed } from '../../shared/values'
import { envelope, recusar } from '../app'
import { existingState, gravar, requireParticipant } from './edits'
import { abrirJornal, listarJornais } from './journal'
import { reduzir } from './state'

/** Notes that a job ran over the files of one participant. */
export function registrarExecucao(
  link: Omit<CohortRunLink, 'registradoEm'>,
): Promise<IpcResult<CohortRunLink>> {
  return envelope(async () => {
    const jobId = trimmed(link.jobId)
    const coorteId = trimmed(link.coorteId)
    if (!jobId || !coorteId) recusar('erro.coorte.vinculo_incompleto', undefined, 'EINVAL')
    const journal = await abrirJornal(coorteId)
    requireParticipant(existingState(journal), link.participanteId)
    const vinculo = { ...link, jobId, coorteId, registradoEm: new Date().toISOString() }
    gravar(journal, [{ tipo: 'execucao-vinculada', dados: { vinculo } }])
    return vinculo
  })
}

/** The runs over a cohort, or over one of its participants; those of a removed cohort too. */
export async function execucoesDe(coorteId: string, participanteId?: string): Promise<CohortRunLink[]> {
  const links = reduzir(await abrirJornal(coorteId))?.execucoes ?? []
  return participanteId ? links.filter((link) => link.participanteId === participanteId) : links
}

/** Whose files a job ran over. */
export async function sujeitoDaExecucao(jobId: string): Promise<CohortRunLink | null> {
  for (const id of listarJornais()) {
    const link = (await execucoesDe(id)).find((link) => link.jobId === jobId.trim())
    if (link) return link
  }
  return null
}
