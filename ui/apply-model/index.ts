/** Applying a trained model to what is open in the Viewer: which models could run on it, and what is checked before. */
export { AplicarIA } from './AplicarIA'
export { openApplyModel } from './state'
