/** Registers the requests about cohorts, batches, protocols and pre-registrations. */
export function registrarCoorte(): void {}
