export { type Combination, expandirGrade, MAX_COMBINATIONS } from './grid'
