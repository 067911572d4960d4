/** Prepares a computer for analyses: R, its packages, and a Python environment with its own. */
export { cancelarPreparo, estadoDoPreparo, executarPreparo } from './engine'
export { marcarPreparoVisto } from './state'
