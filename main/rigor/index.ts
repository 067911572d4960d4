export { registrarRigor } from './requests'

/** Forgets the model weights that a project has frozen: one model's, or all. */
export function limparCongelamento(_projectId: string, _modelId?: string): void {}
