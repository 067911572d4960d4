import type { IpcResult } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { envelope, t } from '../app'
import { canonico } from './canonical'
import { dataValida } from './dates'
import { conteudoVigente, requirePlan } from './plans'
import type { PlanContent, PlanHypothesis, PreRegistrationPlan } from './records'
import { conferirDocumento, documentoDe } from './seals'
import { isPlanned } from './universes'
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
  /** The card that made the result. */
  scriptId?: unknown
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
    const registradaEm = hipotese ? registroDaHipotese(plano, hipotese.id, executadaEm) : null
    const motivo = reasonFor(plano, intact, hipotese, registradaEm, executadaEm, alvo)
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
  { scriptId, especificacao }: LabelTarget,
): LabelReason {
  if (!plano.selo) return 'nao_selado'
  if (!intact) return 'selo_quebrado'
  if (!hipotese) return 'nao_previsto'
  if (hipotese.tipo === 'exploratoria') return 'declarada_exploratoria'
  // Both are ISO texts in UTC, so their order is that of the times.
  if (registradaEm && executadaEm && registradaEm > executadaEm) return 'registrada_depois'
  const choices = isRecord(especificacao) ? especificacao : (especificacao ?? null) === null ? null : {}
  // Choices that an amendment fixed after the result was seen can't confirm it.
  const plans = [conteudoVigente(plano), contentAt(plano, executadaEm)]
  const agree = plans.every(({ multiverso }) => isPlanned(multiverso, identificador(scriptId), choices))
  return agree ? 'confirmatoria' : 'outra_especificacao'
}

/** What the plan said when a result was made; without a time, what it says now. */
function contentAt(plano: PreRegistrationPlan, time: string | null): PlanContent {
  if (!time) return conteudoVigente(plano)
  return plano.emendas.findLast(({ selo }) => selo.seladoEm <= time)?.conteudo ?? plano.conteudo
}

function hypothesisOf(plano: PreRegistrationPlan, alvo: LabelTarget): PlanHypothesis | undefined {
  const { hipoteses } = conteudoVigente(plano)
  const id = identificador(alvo.hipotese)
  const desfecho = identificador(alvo.desfecho)
  if (id) {
    const named = hipoteses.find((hypothesis) => hypothesis.id === id)
    // A result about something else than the hypothesis speaks of doesn't test it.
    return named?.desfecho && desfecho && named.desfecho !== desfecho ? undefined : named
  }
  return hipoteses.find((hypothesis) => desfecho && hypothesis.desfecho === desfecho)
}

/**
 * Since when the plan says of a hypothesis and its outcome what it says now. For a result that was made while it said
 * otherwise, that is when it began to say so again.
 */
function registroDaHipotese(
  plano: PreRegistrationPlan,
  id: string,
  executadaEm: string | null,
): string | null {
  const now = hypothesisText(conteudoVigente(plano), id)
  const readsAsNow = (conteudo: PlanContent) => hypothesisText(conteudo, id) === now
  const wasOtherwise = executadaEm !== null && !readsAsNow(contentAt(plano, executadaEm))
  return (
    [plano, ...plano.emendas].find(
      ({ conteudo, selo }) => selo && readsAsNow(conteudo) && !(wasOtherwise && selo.seladoEm <= executadaEm),
    )?.selo?.seladoEm ?? null
  )
}

function hypothesisText({ hipoteses, desfechos }: PlanContent, id: string): string {
  const hypothesis = hipoteses.find((one) => one.id === id)
  return canonico([hypothesis, desfechos.find((outcome) => outcome.id === hypothesis?.desfecho)])
}
