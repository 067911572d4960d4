import { CHANNELS } from '../../bridge/channels'
import { registrarResult } from '../app/requests/register'
import { indisponivel } from '../app/unavailable'

/**
 * Requests that wait for their capability. Until its own registrar takes them over, they answer that
 * this part of the application is not available yet.
 */
export function registrarPendentes(): void {
  const canais = [
    CHANNELS.batchRun,
    CHANNELS.batchList,
    CHANNELS.batchGet,
    CHANNELS.batchCancel,
    CHANNELS.batchResume,
  ]
  for (const canal of canais) registrarResult(canal, indisponivel)
}
