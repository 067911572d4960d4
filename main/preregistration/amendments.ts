import type { IpcResult } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { envelope, log, recusar } from '../app'
import { canonico } from './canonical'
import { losses, normalizarConteudo } from './content'
import { conteudoVigente, gravar, requirePlan, requireTitle } from './plans'
import type { AmendmentBody, PlanChange, PlanContent, PreRegistrationPlan } from './records'
import { conferirDocumento, curto, documentoDe, selarMaterial } from './seals'
import { MAX_SHORT, texto } from './values'

/** Freezes a draft: from now on it changes only through amendments. */
export function selar(id: unknown): Promise<IpcResult<PreRegistrationPlan>> {
  return envelope(() => {
    const plano = requirePlan(id)
    if (plano.selo) recusar('erro.prereg.ja_selado', { id: plano.id }, 'JA_SELADO')
    if (plano.conteudo.hipoteses.length === 0) recusar('erro.prereg.sem_hipotese', undefined, 'SEM_HIPOTESE')
    if (plano.conteudo.desfechos.length === 0) recusar('erro.prereg.sem_desfecho', undefined, 'SEM_DESFECHO')
    const now = new Date().toISOString()
    const selo = selarMaterial(plano.conteudo, now, null)
    const sealed = gravar({ ...plano, atualizadoEm: now, estado: 'selado', selo })
    log.info(`[pre-registro] plano ${plano.id} selado em ${now} (${curto(selo.hash)}).`)
    return sealed
  })
}

export function emendar(id: unknown, valor: unknown): Promise<IpcResult<PreRegistrationPlan>> {
  return envelope(() => {
    const plano = requirePlan(id)
    const { selo, emendas } = plano
    if (!selo) recusar('erro.prereg.nao_selado', undefined, 'NAO_SELADO')
    if (!isRecord(valor)) refuseAmendment(['emenda'])
    const justificativa = texto(valor.justificativa)
    if (!justificativa) recusar('erro.prereg.sem_justificativa', undefined, 'SEM_JUSTIFICATIVA')
    const check = conferirDocumento(documentoDe(plano))
    if (!check.ok) recusar('erro.prereg.selo_quebrado', { detalhe: check.mensagem }, 'SELO_QUEBRADO')

    const conteudo = requireTitle(normalizarConteudo(valor.conteudo))
    // What is left out here would be gone from the plan for good.
    const lost = losses(valor.conteudo, conteudo)
    if (lost.length > 0) refuseAmendment(lost)
    const alteracoes = diferencas(conteudoVigente(plano), conteudo)
    if (alteracoes.length === 0) recusar('erro.prereg.emenda_sem_mudanca', undefined, 'EMENDA_SEM_MUDANCA')

    const now = new Date().toISOString()
    const indice = emendas.length + 1
    const autor = texto(valor.autor, MAX_SHORT) || null
    const body: AmendmentBody = { indice, justificativa, autor, alteracoes, conteudo }
    const seal = selarMaterial(body, now, emendas.at(-1)?.selo.hash ?? selo.hash)
    const emenda = { ...body, criadaEm: now, selo: seal }
    const amended = gravar({ ...plano, atualizadoEm: now, emendas: [...emendas, emenda] })
    log.info(`[pre-registro] emenda ${indice} do plano ${plano.id} (${curto(seal.hash)}).`)
    return amended
  })
}

function refuseAmendment(fields: string[]): never {
  return recusar('erro.prereg.emenda_invalida', { campos: fields.join(', ') }, 'EMENDA_INVALIDA')
}

/** Items are compared by their ids, exclusions and the multiverse as a whole. */
function diferencas(before: PlanContent, after: PlanContent): PlanChange[] {
  return [
    ...change('titulo', before.titulo, after.titulo),
    ...change('notas', before.notas, after.notas),
    ...(['hipoteses', 'desfechos', 'familias'] as const).flatMap((list) =>
      itemChanges(list, textsById(before[list]), textsById(after[list])),
    ),
    ...change('exclusoes', canonico(before.exclusoes), canonico(after.exclusoes)),
    ...change('multiverso', canonico(before.multiverso), canonico(after.multiverso)),
  ]
}

function itemChanges(list: string, before: Map<string, string>, after: Map<string, string>): PlanChange[] {
  const ids = new Set([...before.keys(), ...after.keys()])
  return [...ids].flatMap((id) => change(`${list}.${id}`, before.get(id) ?? '', after.get(id) ?? ''))
}

function textsById(items: { id: string }[]): Map<string, string> {
  return new Map(items.map((item) => [item.id, canonico(item)]))
}

function change(campo: string, de: string, para: string): PlanChange[] {
  return de === para ? [] : [{ campo, de, para }]
}
