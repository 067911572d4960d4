/**
 * Registers the requests about rigour records. They are answered by main/app/requests/pending.ts until
 * this takes them over.
 */
export function registrarRigor(): void {}
