/** Measuring an AI model on one's own cases, against references that didn't come from it. */
export { arnesDoModelo } from './harness'
export { ValidarModelo } from './ValidarModelo'
