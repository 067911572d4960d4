/** Pictures that the frame, the sign-in and the screens about the application show. */
export { default as brainFibersUrl } from './pictures/brain-fibers.svg'
export { default as brainUrl } from './pictures/brain-surface.svg'
export { default as logoUrl } from './pictures/logo.svg?inline'
export { default as logoMivoUrl } from './pictures/logo-mivo.svg'
export { default as logoSolvaneAiUrl } from './pictures/logo-solvane.svg'
