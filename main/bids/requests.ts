/*
 * Registers the three channels and checks the outer shape of their arguments before handing them
 * on.
 */
import { isRecord } from '../../shared/values'
import { recusar, registrarResult, textOrUndefined } from '../app'
import { conferir, escrever, planejar } from '.'

/** No screen asks for these yet: `npm run request -- bids:plan '"/folder"'` does. */
const CANAIS_DICOM_BIDS = { planejar: 'bids:plan', conferir: 'bids:check', escrever: 'bids:write' } as const

export function registrarDicomParaBids(): void {
  registrarResult(CANAIS_DICOM_BIDS.planejar, ([pasta, study]) =>
    planejar(
      textOrUndefined(pasta) ?? recusar('erro.dicombids.pasta_invalida', undefined, 'EINVAL'),
      textOrUndefined(study),
    ),
  )
  // Both channels take one argument, the request itself.
  registrarResult(CANAIS_DICOM_BIDS.conferir, ([pedido]) => conferir(requireRequest(pedido)))
  registrarResult(CANAIS_DICOM_BIDS.escrever, ([pedido]) => escrever(requireRequest(pedido)))
}

/**
 * Makes sure only that there is a record. Its fields are still unknown: for a writing,
 * `normalizarPedido` goes through them.
 */
function requireRequest(valor: unknown): Record<string, unknown> {
  return isRecord(valor) ? valor : recusar('erro.dicombids.pedido_invalido', undefined, 'EINVAL')
}
