import { createHash } from 'node:crypto'
import { isRecord, lista } from '../../shared/values'
import { t } from '../app'
import { canonico } from './canonical'
import type {
  Amendment,
  AmendmentBody,
  PreRegistrationPlan,
  Seal,
  SealBreak,
  SealCheckResult,
  SealedPlanDocument,
} from './records'

const SHOWN_DIGITS = 12

/** The first digits of a hash, for people to compare. */
export function curto(hash: string): string {
  return hash.slice(0, SHOWN_DIGITS)
}

export function selarMaterial(body: unknown, seladoEm: string, encadeadoDe: string | null): Seal {
  const hash = digestOf(body, seladoEm, encadeadoDe)
  return { algoritmo: 'sha-256', versao: 1, hash, seladoEm, encadeadoDe }
}

function digestOf(body: unknown, seladoEm: string, encadeadoDe: unknown): string {
  const material = ['v1', seladoEm, encadeadoDe ?? '', canonico(body)].join('\n')
  return createHash('sha256').update(material).digest('hex')
}

/** What an amendment's seal covers. */
function amendmentBody({ indice, justificativa, autor, alteracoes, conteudo }: AmendmentBody): AmendmentBody {
  return { indice, justificativa, autor, alteracoes, conteudo }
}

export function documentoDe(plano: PreRegistrationPlan): SealedPlanDocument | null {
  const { id, projectId, criadoEm, conteudo, selo, emendas } = plano
  if (!selo) return null
  return {
    formato: 'trevalion-pre-registro',
    versao: 1,
    planoId: id,
    projectId,
    criadoEm,
    conteudo,
    selo,
    emendas,
  }
}

/** Computes every seal of the chain anew, and says where the first one breaks. Takes any value. */
export function conferirDocumento(valor: unknown): SealCheckResult {
  const document = isRecord(valor) ? valor : {}
  const emendas = lista(document.emendas)
  const selo = sealOf(document)
  const result: SealCheckResult = {
    ok: false,
    planoId: textOf(document.planoId),
    hash: textOf(isRecord(document.selo) && document.selo.hash),
    seladoEm: textOf(isRecord(document.selo) && document.selo.seladoEm),
    ultimaEmendaEm: null,
    emendas: emendas.length,
    quebra: null,
    mensagem: t('prereg.selo.ausente'),
  }
  if (!selo) return result

  const esperado = digestOf(document.conteudo, selo.seladoEm, selo.encadeadoDe)
  if (esperado !== selo.hash) {
    const quebra: SealBreak = { onde: 'plano', indice: 0, tipo: 'conteudo', esperado, encontrado: selo.hash }
    const values = { esperado: curto(esperado), encontrado: curto(selo.hash) }
    return { ...result, quebra, mensagem: t('prereg.selo.quebrado_plano', values) }
  }
  let last = selo
  for (const [i, emenda] of emendas.entries()) {
    const broken = amendmentBreak(emenda, i + 1, last.hash)
    if (broken) return { ...result, ...broken }
    last = sealOf(emenda)!
  }
  const values = { hash: curto(last.hash), quando: selo.seladoEm, emendas: String(emendas.length) }
  return {
    ...result,
    ok: true,
    hash: last.hash,
    ultimaEmendaEm: emendas.length > 0 ? last.seladoEm : null,
    mensagem: t('prereg.selo.confere', values),
  }
}

function amendmentBreak(
  valor: unknown,
  place: number,
  previousHash: string,
): Pick<SealCheckResult, 'quebra' | 'mensagem'> | null {
  const emenda = isRecord(valor) ? valor : {}
  const indice = typeof emenda.indice === 'number' ? emenda.indice : 0
  const selo = sealOf(emenda)
  if (!selo) {
    const mensagem = t('prereg.selo.emenda_sem_selo', { indice: String(indice) })
    return { quebra: { onde: 'emenda', indice, tipo: 'conteudo', esperado: '', encontrado: '' }, mensagem }
  }
  const before = textOf(selo.encadeadoDe)
  if (before !== previousHash) {
    const esperado = curto(previousHash)
    const encontrado = curto(before)
    const values = { indice: String(indice), esperado, encontrado: encontrado || '—' }
    const mensagem = t('prereg.selo.corrente_rompida', values)
    return { quebra: { onde: 'emenda', indice, tipo: 'corrente', esperado, encontrado }, mensagem }
  }
  const esperado = digestOf(amendmentBody(emenda as unknown as Amendment), selo.seladoEm, before)
  if (esperado === selo.hash) return timeBreak(emenda, selo.seladoEm, place)
  // It follows the one before it, so this is its place, whatever number it bears now.
  const values = { indice: String(place), esperado: curto(esperado), encontrado: curto(selo.hash) }
  const mensagem = t('prereg.selo.quebrado_emenda', values)
  return {
    quebra: { onde: 'emenda', indice: place, tipo: 'conteudo', esperado, encontrado: selo.hash },
    mensagem,
  }
}

/** An amendment's time stands beside its seal too, which doesn't cover it there. */
function timeBreak({ criadaEm }: Record<string, unknown>, seladoEm: string, indice: number) {
  if (criadaEm === undefined || criadaEm === seladoEm) return null
  const encontrado = textOf(criadaEm)
  const quebra: SealBreak = { onde: 'emenda', indice, tipo: 'conteudo', esperado: seladoEm, encontrado }
  const values = { indice: String(indice), esperado: seladoEm, encontrado: encontrado || '—' }
  return { quebra, mensagem: t('prereg.selo.hora_trocada', values) }
}

/** The seal that a plan's document or an amendment bears, when it is one that can be checked. */
function sealOf(valor: unknown): { hash: string; seladoEm: string; encadeadoDe: unknown } | null {
  const selo = isRecord(valor) && isRecord(valor.selo) ? valor.selo : {}
  const { hash, seladoEm, encadeadoDe } = selo
  return typeof hash === 'string' && typeof seladoEm === 'string' ? { hash, seladoEm, encadeadoDe } : null
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
