import type { AssistantReply, AssistantRequest, AssistantStatus } from '../../shared/assistant'
import type { IpcResult } from '../../shared/result'
import { isRecord, lista } from '../../shared/values'
import { currentHost, dataOf, envelope, getMainWindow, log, recusar, t } from '../app'
import { accountRequest } from '../portal'
import { confirmacoes, digestoDoEnvio } from '../privacy'
import { withPeople } from './file-names'
import { type AssistantSendBody, conferirSaida, itensDoEnvio, montarCorpo, NOT_CONFIRMED } from './outgoing'

const TIMEOUT_STATUS_MS = 12_000
const TIMEOUT_GERAR_MS = 120_000
const CONSENT_MS = 120_000

const MAX_CODE = 2_000_000
const MAX_TITLE = 300
const MAX_TEXT = 20_000
const MAX_NAME = 120
const MAX_LIST = 50

/** Whether the portal has an assistant, and which. */
export function status(): Promise<IpcResult<AssistantStatus>> {
  return envelope(async () => {
    const answer = dataOf(await accountRequest('/assistente/status', { timeoutMs: TIMEOUT_STATUS_MS }))
    if (!isRecord(answer)) {
      log.warn('[assistente] Resposta de status em formato inesperado.')
      return refuseReply()
    }
    const reason = textOf(answer.reason, 400)
    return {
      available: answer.available === true,
      provider: textOf(answer.provider, 80) ?? null,
      model: textOf(answer.model, 120) ?? null,
      ...(reason && { reason }),
    }
  })
}

/** Words of files' names that answers have brought into the person's code. They stay here, whatever folder is chosen by then. */
const inCode = new Set<string>()

/** Asks for code or a card. Nothing leaves in which the check finds somebody, and no value of the data without consent. */
export async function generate(request: AssistantRequest): Promise<IpcResult<AssistantReply>> {
  const ocultos = [...new Set([...(request.contexto?.ocultos ?? []), ...inCode])]
  const body = montarCorpo(request, ocultos)
  let refused = await conferirSaida(body, ocultos)
  if (refused?.code === NOT_CONFIRMED && (await askConsent(body)))
    refused = await conferirSaida(body, ocultos)
  if (refused) return refused
  return envelope(async () => {
    const answer = dataOf(
      await accountRequest('/assistente/gerar', { json: body, timeoutMs: TIMEOUT_GERAR_MS }),
    )
    const reply: AssistantReply = JSON.parse(JSON.stringify(readReply(answer)), (_, value) =>
      typeof value === 'string' ? withPeople(value, ocultos) : value,
    )
    for (const word of ocultos) if (reply.code.includes(word)) inCode.add(word)
    return reply
  })
}

/** Shows what is about to leave, and keeps the consent to exactly that for a short while. */
async function askConsent(body: AssistantSendBody): Promise<boolean> {
  const digesto = digestoDoEnvio(body)
  const items = itensDoEnvio(body).map((item) => `• ${item}`)
  const pressed = await currentHost().messageBox(getMainWindow(), {
    type: 'question',
    title: t('privacidade.envio.titulo'),
    message: t('privacidade.envio.pergunta'),
    detail: [...items, '', t('privacidade.envio.digesto', { digesto })].join('\n'),
    buttons: [t('acao.cancelar'), t('privacidade.envio.enviar')],
    defaultId: 0,
    cancelId: 0,
  })
  if (pressed !== 1) return false
  confirmacoes.set(digesto, Date.now() + CONSENT_MS)
  return true
}

function readReply(answer: unknown): AssistantReply {
  const { code, ...fields } = isRecord(answer) ? answer : {}
  if (typeof code !== 'string' || !code.trim() || code.length > MAX_CODE) return refuseReply()
  const titulo = textOf(fields.titulo, MAX_TITLE)
  const resumo = textOf(fields.resumo, MAX_TEXT)
  const explicacao = textOf(fields.explicacao, MAX_TEXT)
  return {
    code,
    ...(titulo && { titulo }),
    ...(resumo && { resumo }),
    ...(explicacao && { explicacao }),
    pacotes: textsOf(fields.pacotes, MAX_NAME),
    avisos: textsOf(fields.avisos, MAX_TEXT),
    provider: textOf(fields.provider, MAX_NAME) ?? '',
    model: textOf(fields.model, MAX_NAME) ?? '',
  }
}

function refuseReply(): never {
  return recusar('erro.assistente.resposta_invalida', undefined, 'invalid-response')
}

function textsOf(value: unknown, limit: number): string[] {
  return lista(value)
    .slice(0, MAX_LIST)
    .flatMap((text) => textOf(text, limit) ?? [])
}

function textOf(value: unknown, limit: number): string | undefined {
  const text = typeof value === 'string' ? value.replaceAll('\0', '').trim() : ''
  return text.slice(0, limit) || undefined
}
