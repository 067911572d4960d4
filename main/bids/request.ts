/*
 * Turns an untyped value into a DicomBidsRequest, or throws a Refusal. Folders, dataset name and
 * the list of series are checked first, since nothing can be done without them. The rows are then
 * normalised one by one without refusing: a text that can't be used becomes empty or is left out,
 * for later steps to judge.
 */
import { isAbsolute, normalize } from 'node:path'
import type { TextKey } from '../../shared/i18n'
import { isRecord, lista, textoDe } from '../../shared/values'
import { Refusal, t } from '../app'
import type { DicomBidsRequest, RequestedSeries } from './records'

export const MAX_SERIES = 400
/**
 * A text of 500 characters passes; one of 501 counts as empty, so a dataset name that long is
 * refused as absent.
 */
const MAX_TEXTO = 500

/** What was asked for, with every text trimmed; throws when it can't be used. */
export function normalizarPedido(value: unknown): DicomBidsRequest {
  // `refuse` returns never, which lets the compiler treat `value` as a record from here on.
  if (!isRecord(value)) refuse('erro.dicombids.pedido_invalido')
  const { series, autores, licenca } = value
  const request = {
    pasta: pathOf(value.pasta) ?? refuse('erro.dicombids.pasta_invalida'),
    destino: pathOf(value.destino) ?? refuse('erro.dicombids.destino_invalido'),
    nomeDoConjunto: textOf(value.nomeDoConjunto) || refuse('erro.dicombids.nome_do_conjunto_ausente'),
  }
  if (!Array.isArray(series) || !series.length) refuse('erro.dicombids.sem_series_no_pedido')
  // 400 rows pass, 401 don't; one row that isn't a record refuses the whole request.
  if (series.length > MAX_SERIES || !series.every(isRecord)) refuse('erro.dicombids.pedido_invalido')
  const authors = lista(autores).map(textOf).filter(Boolean)
  return {
    ...request,
    ...(authors.length && { autores: authors }),
    ...(textOf(licenca) && { licenca: textOf(licenca) }),
    series: series.map(normalizeRow),
    sobrescrever: value.sobrescrever === true,
  }
}

function normalizeRow(row: Record<string, unknown>): RequestedSeries {
  // A pair without a usable key or value is dropped; of keys that are equal after `textOf`, the
  // last wins.
  const entidades = Object.entries(isRecord(row.entidades) ? row.entidades : {})
    .map(([key, value]) => [textOf(key), textOf(value)] as const)
    .filter(([key, value]) => key && value)
  const ses = textOf(row.ses)
  const origemDaSugestao = textOf(row.origemDaSugestao)
  return {
    seriesInstanceUid: textOf(row.seriesInstanceUid),
    sub: textOf(row.sub),
    ...(ses && { ses }),
    datatipo: textOf(row.datatipo),
    sufixo: textOf(row.sufixo),
    entidades: Object.fromEntries(entidades),
    confirmada: row.confirmada === true,
    ...(origemDaSugestao && { origemDaSugestao }),
  }
}

function pathOf(value: unknown): string | null {
  const path = textoDe(value)
  return isAbsolute(path) ? normalize(path) : null
}

function refuse(chave: TextKey): never {
  throw new Refusal('entrada-invalida', t(chave))
}

/** Trimmed; empty for what can't be used. */
export function textOf(value: unknown): string {
  const text = textoDe(value)
  return text.length > MAX_TEXTO ? '' : text
}
