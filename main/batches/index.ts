/** One card over a whole cohort, and protocols of several. */
export { type Combination, expandirGrade, MAX_COMBINATIONS } from './grid'
export { obterLote } from './store'
