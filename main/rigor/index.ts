/**
 * Registers the requests about rigour records. They are answered by main/frame/pending.ts until
 * this takes them over.
 */
export function registrarRigor(): void {}

/** Forgets the model weights that a project has frozen: one model's, or all. */
export function limparCongelamento(_projectId: string, _modelId?: string): void {}
