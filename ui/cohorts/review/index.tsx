/** Judging the quality of a cohort's scans without knowing whose they are. */
export { PainelRevisaoCega, type PainelRevisaoCegaProps } from './PainelRevisaoCega'
export { filasParaRevisar, type ReviewQueueRef } from './queue'
