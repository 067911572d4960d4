/** Registers the requests about rigour records; see main/app/requests.ts. */
export function registrarRigor(): void {}
