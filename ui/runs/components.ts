import type { JobRecord } from '../../shared/jobs'

/** The analysis that takes an EEG apart into independent components. */
export const CARTAO_ICA_PADRAO = 'eeg-ica-rotulada'
export const SUFIXO_TABELA_COMPONENTES = '-componentes.tsv'

export function tabelaDeComponentesDaExecucao(job: JobRecord): string | null {
  return outputEndingWith(job, SUFIXO_TABELA_COMPONENTES)
}

/** Whether a run has components to review, or should have them. */
export function mayHaveComponents(job: JobRecord): boolean {
  return job.scriptId === CARTAO_ICA_PADRAO || tabelaDeComponentesDaExecucao(job) !== null
}

/** The first output whose path ends so, in capitals or not. */
export function outputEndingWith({ artifacts }: JobRecord, suffix: string): string | null {
  return artifacts.find(({ path }) => path?.toLowerCase().endsWith(suffix))?.path ?? null
}
