import type { IpcResult } from '../../shared/result'
import {
  type LocalMetric,
  type LocalValidationRecord,
  N_MINIMO_CONFIRMATORIO,
  REFERENCIAS,
  TIPOS_VALIDACAO,
} from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import { createStore, envelope, Refusal, type Store, t, withoutUndefined } from '../app'
import { definicoes } from '../models'
import { requireModel } from './frozen'
import { writeFailed } from './values'

type Records = Store<{ registros: LocalValidationRecord[] }>
const stores = new Map<string, Records>()

function storeOf(modelId: string): Records {
  const store = stores.get(modelId) ?? createStore(`validacao-local/${modelId}.json`, { registros: [] })
  stores.set(modelId, store)
  return store
}

/** One model's, the oldest first, or those of all, the newest first. */
export function listarValidacoes(modelo: unknown): Promise<IpcResult<LocalValidationRecord[]>> {
  return envelope(() => {
    if (textoDe(modelo)) return [...storeOf(requireModel(modelo).id).get().registros]
    const all = definicoes().flatMap(({ id }) => storeOf(id).get().registros)
    return all.sort((a, b) => (a.quando === b.quando ? 0 : a.quando < b.quando ? 1 : -1))
  })
}

export function gravarValidacao(valor: unknown): Promise<IpcResult<LocalValidationRecord[]>> {
  return envelope(() => {
    if (!isRecord(valor)) throw new Refusal('validacao-invalida', t('erro.rigor.validacao_invalida'))
    const registro = normalizeValidation(valor)
    const store = storeOf(registro.modelId)
    const registros = [...store.get().registros, registro]
    const failed = store.trySet({ registros })
    if (failed) throw writeFailed(failed)
    return [...registros]
  })
}

function normalizeValidation(valor: Record<string, unknown>): LocalValidationRecord {
  const { id: modelId } = requireModel(valor.modelId)
  const tipo = TIPOS_VALIDACAO.find((each) => each === textoDe(valor.tipo))
  if (!tipo) throw new Refusal('tipo-invalido', t('erro.rigor.tipo_invalido'))
  const referencia = REFERENCIAS.find((each) => each === textoDe(valor.referencia))
  if (!referencia) throw new Refusal('referencia-invalida', t('erro.rigor.referencia_invalida'))
  const n = medida(valor.n)
  if (n === undefined || n < 0) throw new Refusal('n-invalido', t('erro.rigor.n_invalido'))
  const aviso =
    textoDe(valor.aviso) || (referencia === 'revisada' ? t('rigor.validacao.aviso_revisada') : undefined)
  return withoutUndefined({
    modelId,
    tipo,
    n: Math.floor(n),
    exploratorio: Math.floor(n) < N_MINIMO_CONFIRMATORIO || Boolean(valor.exploratorio),
    metricas: normalizarMetricas(valor.metricas),
    referencia,
    quando: new Date().toISOString(),
    pelaOrdem: medida(valor.pelaOrdem),
    pesoSha256: textoDe(valor.pesoSha256) || undefined,
    criterio: textoDe(valor.criterio) || undefined,
    aviso,
  })
}

function normalizarMetricas(valor: unknown): Record<string, LocalMetric> {
  const metrics = Object.entries(isRecord(valor) ? valor : {}).flatMap(([nome, given]) => {
    if (!nome || !isRecord(given)) return []
    const metric = withoutUndefined({
      mediana: medida(given.mediana),
      media: medida(given.media),
      iqr: intervalo(given.iqr),
      ic95: intervalo(given.ic95),
    })
    return Object.keys(metric).length > 0 ? [[nome, metric] as const] : []
  })
  return Object.fromEntries(metrics)
}

function intervalo(valor: unknown): [number, number] | undefined {
  const [low, high, ...rest] = lista(valor).map(medida)
  return low === undefined || high === undefined || rest.length > 0 ? undefined : [low, high]
}

/** A number, or a text that holds one. What is empty was not measured, and doesn't become 0. */
function medida(valor: unknown): number | undefined {
  const number = typeof valor === 'number' || textoDe(valor) ? Number(valor) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}
