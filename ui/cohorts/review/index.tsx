/** Judging the quality of a cohort's scans without knowing whose they are. */
export { PainelRevisaoCega } from './PainelRevisaoCega'
export { useQueues } from './useQueues'
