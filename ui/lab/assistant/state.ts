import { create } from 'zustand'
import type { AssistantContext, AssistantReply, AssistantStatus } from '../../../shared/assistant'
import { api, type Traduzir, t, tellFailure, unwrap, useStore } from '../../shell'
import { abrirCartaoNovo } from '../cards'
import { useLab } from '../state'

interface EstadoDoAssistente {
  /** null until an answer, and after a failed question. */
  status: AssistantStatus | null
  statusErro: string | null
  verificando: boolean
  pasta: string | null
  contexto: AssistantContext | null
  contextoErro: string | null
  examinando: boolean
  listaInteira: boolean
  pedido: string
  resposta: AssistantReply | null
  respostaErro: string | null
  /** When the request under way was sent. */
  inicio: number | null
  salvando: boolean
}

const INICIAL: EstadoDoAssistente = {
  status: null,
  statusErro: null,
  verificando: false,
  pasta: null,
  contexto: null,
  contextoErro: null,
  examinando: false,
  listaInteira: false,
  pedido: '',
  resposta: null,
  respostaErro: null,
  inicio: null,
  salvando: false,
}

/** Like the Lab's desk, it outlives the screen and not the account. Late answers to somebody else reach nobody. */
export const useAssistente = create<EstadoDoAssistente>()(() => INICIAL)

useStore.subscribe(({ auth }, before) => {
  if (auth.state !== 'signed-out' || before.auth.state !== 'signed-in') return
  scans++
  useAssistente.setState(INICIAL, true)
})

export async function consultarAssistente() {
  if (useAssistente.getState().verificando) return
  useAssistente.setState({ verificando: true, statusErro: null })
  const answer = await api.assistant.status()
  if (!useAssistente.getState().verificando) return
  useAssistente.setState({
    verificando: false,
    ...(answer.ok ? { status: answer.data } : { status: null, statusErro: answer.error }),
  })
}

export async function escolherPastaIA() {
  try {
    const pasta = await api.settings.chooseFolder(t('laboratorio.assistente.pasta.dialogo'))
    if (pasta) await examinarPasta(pasta)
  } catch (error) {
    tellFailure('laboratorio.assistente.pasta.seletor_erro', error)
  }
}

let scans = 0

export async function examinarPasta(pasta: string) {
  const scan = ++scans
  useAssistente.setState({ pasta, examinando: true, contextoErro: null, listaInteira: false })
  const answer = await api.assistant.scan(pasta)
  if (scan !== scans) return
  useAssistente.setState({
    examinando: false,
    ...(answer.ok ? { contexto: answer.data } : { contexto: null, contextoErro: answer.error }),
  })
}

export async function gerarComIA() {
  const state = useAssistente.getState()
  if (motivoIA(t, state) !== null) return
  const inicio = Date.now()
  useAssistente.setState({ inicio, respostaErro: null })
  const answer = await api.assistant.generate({
    prompt: state.pedido.trim(),
    destino: 'card',
    contexto: state.contexto,
  })
  if (useAssistente.getState().inicio !== inicio) return
  useAssistente.setState({
    inicio: null,
    ...(answer.ok ? { resposta: answer.data } : { respostaErro: answer.error }),
  })
}

/** Why nothing can be asked now; null when it can. A failed question about the status stops nobody. */
export function motivoIA(t: Traduzir, state: EstadoDoAssistente): string | null {
  if (!state.status && !state.statusErro) return t('laboratorio.assistente.bloqueio.verificando')
  if (state.status?.available === false) return t('laboratorio.assistente.bloqueio.indisponivel')
  if (state.examinando) return t('laboratorio.assistente.bloqueio.examinando')
  if (state.inicio !== null) return t('laboratorio.assistente.bloqueio.em_andamento')
  return state.pedido.trim() ? null : t('laboratorio.assistente.bloqueio.sem_pedido')
}

export async function salvarComoCard() {
  const { resposta, salvando } = useAssistente.getState()
  if (!resposta || salvando) return
  useAssistente.setState({ salvando: true })
  const { toast, reloadScripts } = useStore.getState()
  try {
    const saved = unwrap(await api.scripts.create({ code: resposta.code }))
    await reloadScripts()
    await abrirCartaoNovo(saved.id)
    useAssistente.setState({ resposta: null })
    useLab.setState({ abaCentro: 'parametros' })
    toast({
      kind: 'success',
      title: t('laboratorio.assistente.resposta.salvo.titulo'),
      message: t('laboratorio.assistente.resposta.salvo.texto', { titulo: saved.title }),
    })
  } catch (error) {
    tellFailure('laboratorio.assistente.resposta.salvar_erro', error)
  } finally {
    useAssistente.setState({ salvando: false })
  }
}
