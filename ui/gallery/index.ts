/** All AI models, to find, compare, fetch, measure and use them. */
export { ModelsView } from './ModelsView'
