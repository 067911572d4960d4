/*
 * Connects batches and protocols to their channels, and gives loose values a known form before
 * they reach the functions that do the work. Missing ids are refused here, odd numbers are rounded
 * down or ignored, and optional fields are left out when they hold nothing. A saved protocol is
 * the exception: it goes on as it came, because its own module parses it.
 */
import { CHANNELS } from '../../bridge/channels'
import type { BatchRequest } from '../../shared/batches'
import type { TextKey } from '../../shared/i18n'
import { success } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { recusar, registrarResult, textOrUndefined } from '../app'
import { handToJobs } from '../jobs'
import { cancelarLote, retomarLote, rodarLote } from './batches'
import {
  listarProtocolos,
  obterProtocolo,
  removerProtocolo,
  rodarProtocolo,
  salvarProtocolo,
} from './protocols'
import { reusedJobs } from './run'
import { isBatchRunning, listarLotes, obterLote } from './store'

/** No screen asks for these; the page reaches them by name. */
const CANAIS_PROTOCOLO = {
  save: 'protocol:save',
  list: 'protocol:list',
  get: 'protocol:get',
  remove: 'protocol:remove',
  run: 'protocol:run',
} as const

const INVALID_INPUT = 'entrada-invalida'

export function registrarLote(): void {
  // Functions are handed over rather than values, so whoever calls them sees the batches that run
  // at that moment.
  handToJobs({ isBatchRunning, reusedJobs })
  const exigirId = (id: unknown) => exigir(id, 'erro.lote.requisicao_invalida')
  registrarResult(CHANNELS.batchRun, ([pedido]) => rodarLote(normalizarPedido(pedido)))
  // Without a usable number the store's own limit applies; 0 and negative numbers lead there too.
  registrarResult(CHANNELS.batchList, ([limite]) => success(listarLotes(wholeNumber(limite))))
  registrarResult(CHANNELS.batchGet, ([valor]) => {
    const id = exigirId(valor)
    return success(obterLote(id) ?? recusar('erro.lote.lote_desconhecido', { id }, 'LOTE_DESCONHECIDO'))
  })
  registrarResult(CHANNELS.batchCancel, ([id]) => cancelarLote(exigirId(id)))
  registrarResult(CHANNELS.batchResume, ([id]) => retomarLote(exigirId(id)))
}

export function registrarProtocolo(): void {
  const exigirId = (id: unknown) => exigir(id, 'erro.lote.protocolo_invalido')
  registrarResult(CANAIS_PROTOCOLO.save, ([protocolo]) => salvarProtocolo(protocolo))
  registrarResult(CANAIS_PROTOCOLO.list, () => success(listarProtocolos()))
  registrarResult(CANAIS_PROTOCOLO.get, ([valor, versao]) => {
    const id = exigirId(valor)
    // A version that isn't a number becomes undefined, which asks for the current one; 2.7 asks
    // for version 2.
    const known = obterProtocolo(id, wholeNumber(versao))
    return success(known ?? recusar('erro.lote.protocolo_desconhecido', { id }, 'PROTOCOLO_DESCONHECIDO'))
  })
  registrarResult(CANAIS_PROTOCOLO.remove, ([id]) => removerProtocolo(exigirId(id)))
  registrarResult(CANAIS_PROTOCOLO.run, ([id, coorte, versao]) =>
    rodarProtocolo(exigirId(id), exigirId(coorte), wholeNumber(versao)),
  )
}

function normalizarPedido(valor: unknown): BatchRequest {
  const given = isRecord(valor) ? valor : {}
  const members = Object.entries(isRecord(given.mapeamento) ? given.mapeamento : {})
  const roles = members.map(
    ([papel, entrada]) => [textOrUndefined(papel) ?? '', textOrUndefined(entrada) ?? ''] as const,
  )
  // Pairs with an empty side go before the mapping is counted, so a role without an input is no
  // mapping.
  const mapeamento = Object.fromEntries(roles.filter(([papel, entrada]) => papel && entrada))
  // Rounded down and then raised to 1 at least: 0.5 becomes 0 and then 1. Without a number the
  // field is absent.
  const paralelismo = wholeNumber(given.paralelismo)
  const retomarDe = textOrUndefined(given.retomarDe)
  const pedido: BatchRequest = {
    cohortId: exigir(given.cohortId, 'erro.lote.requisicao_invalida'),
    scriptId: exigir(given.scriptId, 'erro.lote.requisicao_invalida'),
    mapeamento,
    params: isRecord(given.params) ? given.params : {},
    ...(paralelismo !== undefined && { paralelismo: Math.max(paralelismo, 1) }),
    ...(retomarDe && { retomarDe }),
  }
  // Comes after the object is built, so a missing cohort or script is reported before an empty
  // mapping.
  if (Object.keys(mapeamento).length === 0) recusar('erro.lote.mapeamento_vazio', undefined, INVALID_INPUT)
  return pedido
}

function exigir(valor: unknown, motivo: TextKey): string {
  return textOrUndefined(valor) ?? recusar(motivo, undefined, INVALID_INPUT)
}

function wholeNumber(valor: unknown): number | undefined {
  return typeof valor === 'number' && Number.isFinite(valor) ? Math.floor(valor) : undefined
}
