import { isRecord, textoDe } from '../../shared/values'
import { recusar, registrarResult } from '../app'
import { conferir, escrever, planejar } from '../bids'

/** No screen asks for these yet: `npm run request -- bids:plan '"/folder"'` does. */
const CANAIS_DICOM_BIDS = { planejar: 'bids:plan', conferir: 'bids:check', escrever: 'bids:write' } as const

const MAX_TEXTO = 2000

export function registrarDicomParaBids(): void {
  registrarResult(CANAIS_DICOM_BIDS.planejar, ([pasta, estudo]) =>
    planejar(texto(pasta) ?? recusar('erro.dicombids.pasta_invalida', undefined, 'EINVAL'), texto(estudo)),
  )
  registrarResult(CANAIS_DICOM_BIDS.conferir, ([pedido]) => conferir(exigirPedido(pedido)))
  registrarResult(CANAIS_DICOM_BIDS.escrever, ([pedido]) => escrever(exigirPedido(pedido)))
}

function texto(valor: unknown): string | undefined {
  const text = textoDe(valor)
  return text && text.length <= MAX_TEXTO ? text : undefined
}

function exigirPedido(valor: unknown): Record<string, unknown> {
  return isRecord(valor) ? valor : recusar('erro.dicombids.pedido_invalido', undefined, 'EINVAL')
}
