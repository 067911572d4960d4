import type { IpcResult } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { envelope, t } from '../app'
import { canonico } from './canonical'
import { dataValida } from './dates'
import { conteudoVigente, requirePlan } from './plans'
import type { PlanContent, PlanHypothesis, PreRegistrationPlan } from './records'
import { conferirDocumento, documentoDe } from './seals'
import { isConfirmatory } from './universes'
import { identificador } from './values'

export type LabelReason =
  | 'nao_selado'
  | 'selo_quebrado'
  | 'nao_previsto'
  | 'declarada_exploratoria'
  | 'registrada_depois'
  | 'outra_especificacao'
  | 'confirmatoria'

export interface ResultLabel {
  rotulo: 'confirmatorio' | 'exploratorio'
  motivo: LabelReason
  hipotese: string | null
  registradaEm: string | null
  executadaEm: string | null
  frase: string
}

/** What is labelled, as others give it. */
export interface LabelTarget {
  hipotese?: unknown
  desfecho?: unknown
  especificacao?: unknown
  executadaEm?: unknown
}

export function rotular(id: unknown, alvo: unknown): Promise<IpcResult<ResultLabel>> {
  return envelope(() => labellerOf(requirePlan(id))(isRecord(alvo) ? alvo : {}))
}

/** Checks the plan's seals once, for any number of results. */
export function labellerOf(plano: PreRegistrationPlan): (alvo: LabelTarget) => ResultLabel {
  const intact = conferirDocumento(documentoDe(plano)).ok
  return (alvo) => {
    const executadaEm = dataValida(alvo.executadaEm)
    const hipotese = plano.selo && intact ? hypothesisOf(plano, alvo) : undefined
    const registradaEm = hipotese ? registroDaHipotese(plano, hipotese.id) : null
    const motivo = reasonFor(plano, intact, hipotese, registradaEm, executadaEm, alvo.especificacao)
    const values = {
      hipotese: hipotese?.id ?? '—',
      registrada: registradaEm ?? '—',
      executada: executadaEm ?? '—',
    }
    return {
      rotulo: motivo === 'confirmatoria' ? 'confirmatorio' : 'exploratorio',
      motivo,
      hipotese: hipotese?.id ?? null,
      registradaEm,
      executadaEm,
      frase: t(`prereg.rotulo.${motivo}`, values),
    }
  }
}

function reasonFor(
  plano: PreRegistrationPlan,
  intact: boolean,
  hipotese: PlanHypothesis | undefined,
  registradaEm: string | null,
  executadaEm: string | null,
  especificacao: unknown,
): LabelReason {
  if (!plano.selo) return 'nao_selado'
  if (!intact) return 'selo_quebrado'
  if (!hipotese) return 'nao_previsto'
  if (hipotese.tipo === 'exploratoria') return 'declarada_exploratoria'
  // Both are ISO texts in UTC, so their order is that of the times.
  if (registradaEm && executadaEm && registradaEm > executadaEm) return 'registrada_depois'
  if ((especificacao ?? null) === null) return 'confirmatoria'
  const choices = isRecord(especificacao) ? especificacao : {}
  // Choices that an amendment fixed after the result was seen can't confirm it.
  const plans = [conteudoVigente(plano), contentAt(plano, executadaEm)]
  const isPlanned = plans.every(
    ({ multiverso }) => !multiverso?.eixos.length || isConfirmatory(multiverso, choices),
  )
  return isPlanned ? 'confirmatoria' : 'outra_especificacao'
}

/** What the plan said when a result was made; without a time, what it says now. */
function contentAt(plano: PreRegistrationPlan, time: string | null): PlanContent {
  if (!time) return conteudoVigente(plano)
  return plano.emendas.findLast(({ criadaEm }) => criadaEm <= time)?.conteudo ?? plano.conteudo
}

function hypothesisOf(plano: PreRegistrationPlan, alvo: LabelTarget): PlanHypothesis | undefined {
  const { hipoteses } = conteudoVigente(plano)
  const id = identificador(alvo.hipotese)
  const desfecho = identificador(alvo.desfecho)
  if (id) return hipoteses.find((hypothesis) => hypothesis.id === id)
  return hipoteses.find((hypothesis) => desfecho && hypothesis.desfecho === desfecho)
}

/** When a hypothesis, as it reads now, entered the plan: changed by an amendment, it counts from that one on. */
function registroDaHipotese(plano: PreRegistrationPlan, id: string): string | null {
  const textIn = (hipoteses: PlanHypothesis[]) =>
    canonico(hipoteses.find((hypothesis) => hypothesis.id === id))
  const now = textIn(conteudoVigente(plano).hipoteses)
  if (now === canonico(undefined)) return null
  if (plano.selo && textIn(plano.conteudo.hipoteses) === now) return plano.selo.seladoEm
  return plano.emendas.find(({ conteudo }) => textIn(conteudo.hipoteses) === now)?.criadaEm ?? null
}
