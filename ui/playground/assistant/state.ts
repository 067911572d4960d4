import { create } from 'zustand'
import type { AssistantContext, AssistantReply, AssistantStatus } from '../../../shared/assistant'
import { api, t, tellFailure, unwrap, useStore } from '../../shell'
import { porNoCursor, substituir } from '../run'
import { usePlayground } from '../state'

type Modo = 'novo' | 'melhorar' | 'card'

interface EstadoDoAssistente {
  /** null until an answer, and after a failed question. */
  status: AssistantStatus | null
  verificandoStatus: boolean
  erroStatus: string | null
  pasta: string | null
  contexto: AssistantContext | null
  escaneando: boolean
  erroPasta: string | null
  /** Whether the summary of what goes is open. */
  verEnvio: boolean
  pedido: string
  gerando: Modo | null
  erro: string | null
  resposta: AssistantReply | null
  /** A proposed analysis card. */
  cartao: AssistantReply | null
  salvandoCartao: boolean
}

const INICIAL: EstadoDoAssistente = {
  status: null,
  verificandoStatus: false,
  erroStatus: null,
  pasta: null,
  contexto: null,
  escaneando: false,
  erroPasta: null,
  verEnvio: false,
  pedido: '',
  gerando: null,
  erro: null,
  resposta: null,
  cartao: null,
  salvandoCartao: false,
}

/** Outlives the screen, since an answer may take two minutes, and not the account. */
export const useAssistente = create<EstadoDoAssistente>()(() => INICIAL)

/** Answers that were asked for by somebody who has signed out reach nobody. */
let visit = 0

useStore.subscribe(({ auth }, before) => {
  if (auth.state !== 'signed-out' || before.auth.state !== 'signed-in') return
  visit++
  scans++
  useAssistente.setState(INICIAL, true)
})

export function bloqueado({ status }: EstadoDoAssistente): boolean {
  return status?.available === false
}

export async function verificarStatus() {
  if (useAssistente.getState().verificandoStatus) return
  const mine = visit
  useAssistente.setState({ verificandoStatus: true, erroStatus: null })
  const answer = await api.assistant.status()
  if (mine !== visit) return
  useAssistente.setState({
    verificandoStatus: false,
    ...(answer.ok ? { status: answer.data } : { status: null, erroStatus: answer.error }),
  })
}

export function consultarSePreciso() {
  const { status, erroStatus } = useAssistente.getState()
  if (!status && !erroStatus) verificarStatus()
}

export async function escolherPasta() {
  try {
    const pasta = await api.settings.chooseFolder(t('playground.assistente.pasta.dialogo'))
    if (pasta) await examinar(pasta)
  } catch (error) {
    tellFailure('playground.assistente.toast.pasta_erro', error)
  }
}

let scans = 0

async function examinar(pasta: string) {
  const scan = ++scans
  useAssistente.setState({ pasta, contexto: null, erroPasta: null, escaneando: true })
  const answer = await api.assistant.scan(pasta)
  if (scan !== scans) return
  useAssistente.setState({
    escaneando: false,
    ...(answer.ok ? { contexto: answer.data } : { erroPasta: answer.error }),
  })
}

export function descartarPasta() {
  scans++
  useAssistente.setState({ pasta: null, contexto: null, erroPasta: null, escaneando: false, verEnvio: false })
}

/** Asks for code. Only to improve it does the editor's own go along. */
export async function gerar(modo: 'novo' | 'melhorar') {
  const { pedido, gerando } = useAssistente.getState()
  const prompt = pedido.trim()
  const { code } = usePlayground.getState()
  if (gerando) return
  if (!prompt) return recusar(t('playground.assistente.pedido.vazio'))
  if (modo === 'melhorar' && !code.trim()) {
    return recusar(t('playground.assistente.acao.melhorar.sem_codigo'))
  }
  const codigoAtual = modo === 'melhorar' ? code : undefined
  const resposta = await pedir(modo, { prompt, destino: 'playground', codigoAtual })
  if (resposta) useAssistente.setState({ resposta })
}

/** Has the editor's code made into a card. */
export async function prepararCartao() {
  const { pedido, gerando } = useAssistente.getState()
  const { code } = usePlayground.getState()
  if (gerando) return
  if (!code.trim()) return recusar(t('playground.assistente.card.editor_vazio'))
  const prompt = pedido.trim() || t('playground.assistente.card.pedido_padrao')
  const cartao = await pedir('card', { prompt, destino: 'card', codigoAtual: code })
  if (cartao) useAssistente.setState({ cartao })
}

function recusar(erro: string) {
  useAssistente.setState({ erro })
}

/** The answer, or null when there is none that anybody waits for; a failure leaves the last proposal as it is. */
async function pedir(
  gerando: Modo,
  request: { prompt: string; destino: 'playground' | 'card'; codigoAtual?: string },
): Promise<AssistantReply | null> {
  const mine = visit
  const { contexto } = useAssistente.getState()
  useAssistente.setState({ gerando, erro: null })
  const answer = await api.assistant.generate({ ...request, contexto })
  if (mine !== visit) return null
  useAssistente.setState({ gerando: null, erro: answer.ok ? null : answer.error })
  return answer.ok ? answer.data : null
}

export function inserirResposta() {
  usar(porNoCursor, 'inserido')
}

export function substituirComResposta() {
  usar(substituir, 'substituido')
}

function usar(put: (code: string) => boolean, how: 'inserido' | 'substituido') {
  const { resposta } = useAssistente.getState()
  if (!resposta) return
  const isIn = put(resposta.code)
  useStore.getState().toast({
    kind: 'success',
    title: t(`playground.assistente.toast.${how}`),
    message: t(isIn ? `playground.assistente.toast.${how}_msg` : 'playground.assistente.toast.espera_msg'),
  })
}

export function descartarResposta() {
  useAssistente.setState({ resposta: null, erro: null })
}

export async function salvarCartao() {
  const { cartao, salvandoCartao } = useAssistente.getState()
  if (!cartao || salvandoCartao) return
  useAssistente.setState({ salvandoCartao: true })
  const { toast, reloadScripts } = useStore.getState()
  try {
    const { title } = unwrap(await api.scripts.create({ code: cartao.code }))
    useAssistente.setState({ cartao: null })
    await reloadScripts()
    toast({
      kind: 'success',
      title: t('playground.assistente.card.toast.salvo'),
      message: t('playground.assistente.card.toast.salvo_msg', { titulo: title }),
    })
  } catch (error) {
    tellFailure('playground.assistente.card.toast.erro', error)
  } finally {
    useAssistente.setState({ salvandoCartao: false })
  }
}
