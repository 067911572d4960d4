import { randomUUID } from 'node:crypto'
import { type IpcResult, messageOf } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { createStore, diskReason, envelope, recusar } from '../app'
import { losses, normalizarConteudo } from './content'
import type { PlanContent, PreRegistrationPlan } from './records'
import { identificador } from './values'

const INVALID_PLAN = 'PRE_REGISTRO_INVALIDO'

const store = createStore<{ planos: PreRegistrationPlan[] }>(
  'pre-registros.json',
  { planos: [] },
  { irreplaceable: true },
)

/** The saved draft, and the fields that it could not take over. */
export type SavedDraft = PreRegistrationPlan & { descartados: string[] }

export function salvarRascunho(valor: unknown): Promise<IpcResult<SavedDraft>> {
  return envelope(() => {
    if (!isRecord(valor)) recusar('erro.prereg.plano_invalido', undefined, INVALID_PLAN)
    const projectId = identificador(valor.projectId)
    if (!projectId) recusar('erro.prereg.projeto_ausente', undefined, 'PROJETO_AUSENTE')
    const conteudo = requireTitle(normalizarConteudo(valor.conteudo))
    const given = identificador(valor.id)
    const existing = obterPlano(given)
    if (existing?.selo) recusar('erro.prereg.ja_selado', { id: existing.id }, 'JA_SELADO')
    const now = new Date().toISOString()
    const plano: PreRegistrationPlan = {
      id: given || randomUUID(),
      projectId,
      criadoEm: existing?.criadoEm ?? now,
      atualizadoEm: now,
      estado: 'rascunho',
      conteudo,
      selo: null,
      emendas: [],
      execucoes: existing?.execucoes ?? [],
    }
    return { ...gravar(plano), descartados: losses(valor.conteudo, conteudo) }
  })
}

export function requireTitle(conteudo: PlanContent): PlanContent {
  return conteudo.titulo ? conteudo : recusar('erro.prereg.titulo_ausente', undefined, 'TITULO_AUSENTE')
}

/** A project's plans, or all when none is named; the newest first. */
export function listarPlanos(projeto: unknown): PreRegistrationPlan[] {
  const id = identificador(projeto)
  return readPlans()
    .filter((plano) => !id || plano.projectId === id)
    .sort((a, b) => Number(a.criadoEm < b.criadoEm) - Number(a.criadoEm > b.criadoEm))
}

export function obterPlano(id: unknown): PreRegistrationPlan | null {
  const wanted = identificador(id)
  return (wanted && readPlans().find((plano) => plano.id === wanted)) || null
}

export function requirePlan(id: unknown): PreRegistrationPlan {
  return obterPlano(id) ?? desconhecido(id)
}

export function desconhecido(id: unknown): never {
  return recusar('erro.prereg.plano_desconhecido', { id: identificador(id) }, 'PLANO_DESCONHECIDO')
}

/** Sealed ones too, whole. */
export function removerPlano(id: unknown): Promise<IpcResult<null>> {
  return envelope(() => {
    if (!identificador(id)) recusar('erro.prereg.plano_invalido', undefined, INVALID_PLAN)
    const removed = requirePlan(id)
    keep(readPlans().filter((plano) => plano !== removed))
    return null
  })
}

/** Stores a plan in place of the one with its id. Throws, and keeps that one, when it can't be written. */
export function gravar(plano: PreRegistrationPlan): PreRegistrationPlan {
  keep([...readPlans().filter(({ id }) => id !== plano.id), plano])
  return plano
}

export function conteudoVigente(plano: PreRegistrationPlan): PlanContent {
  return plano.emendas.at(-1)?.conteudo ?? plano.conteudo
}

/** Throws when the plans can't be read: new ones would take their place. */
function readPlans(): PreRegistrationPlan[] {
  try {
    return store.get().planos
  } catch (error) {
    const values = { arquivo: store.path, detalhe: messageOf(error) }
    return recusar('erro.prereg.arquivo_ilegivel', values, 'ARQUIVO_ILEGIVEL')
  }
}

function keep(planos: PreRegistrationPlan[]): void {
  const error = store.trySet({ planos })
  if (error) refuseUnsaved(error)
}

export function refuseUnsaved(error: unknown): never {
  return recusar('erro.prereg.falha_ao_gravar', { detalhe: diskReason(error) }, 'FALHA_AO_GRAVAR')
}
