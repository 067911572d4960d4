/*
 * Ties an assistant made by createAssistant to the playground's editor. Requests pass the checks
 * here first: a refusal lands in the assistant store's erro, and an accepted one goes on to
 * assistant.ask, with the editor's code where it is needed. An answer held in resposta goes into
 * the editor by one shared path that ends in a toast.
 */
import { createAssistant } from '../../assistant'
import { t, useStore } from '../../shell'
import { putAtCursor, substituir } from '../run'
import { usePlayground } from '../state'

const assistant = createAssistant({
  keepsSummary: false,
  chooseFolder: 'playground.assistente.pasta.dialogo',
  folderFailed: 'playground.assistente.toast.pasta_erro',
  saveFailed: 'playground.assistente.card.toast.erro',
})

export const { useAssistente, verificarStatus, escolherPasta, descartarPasta } = assistant

/**
 * Only an explicit false blocks: while no status is known, the comparison with undefined gives
 * false.
 */
export function bloqueado({ status }: ReturnType<typeof useAssistente.getState>): boolean {
  return status?.available === false
}

export function consultarSePreciso() {
  const { status, erroStatus } = useAssistente.getState()
  // A failed check counts as an answer too, so calling this again after an error doesn't ask once
  // more.
  if (!status && !erroStatus) verificarStatus()
}

/** Asks for code. Only to improve it does the editor's own go along. */
export async function gerar(modo: 'novo' | 'melhorar') {
  const { pedido, gerando } = useAssistente.getState()
  const prompt = pedido.trim()
  const { code } = usePlayground.getState()
  // A request under way ends this silently, before the checks, so erro stays as it is.
  if (gerando) return
  if (!prompt) return recusar(t('playground.assistente.pedido.vazio'))
  if (modo === 'melhorar' && !code.trim()) {
    return recusar(t('playground.assistente.acao.melhorar.sem_codigo'))
  }
  await assistant.ask(modo, prompt, modo === 'melhorar' ? code : undefined)
}

/** Has the editor's code made into a card. */
export async function prepararCartao() {
  const { pedido, gerando } = useAssistente.getState()
  const { code } = usePlayground.getState()
  if (gerando) return
  if (!code.trim()) return recusar(t('playground.assistente.card.editor_vazio'))
  await assistant.ask('card', pedido.trim() || t('playground.assistente.card.pedido_padrao'), code)
}

function recusar(erro: string) {
  useAssistente.setState({ erro })
}

export function inserirResposta() {
  takeOver(putAtCursor, 'inserido')
}

export function substituirComResposta() {
  takeOver(substituir, 'substituido')
}

function takeOver(put: (code: string) => boolean, how: 'inserido' | 'substituido') {
  const { resposta } = useAssistente.getState()
  if (!resposta) return
  // A false from put still means that the code has gone in; it only picks another message, hence a
  // success toast either way.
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

export function salvarCartao() {
  return assistant.salvarCartao(async ({ title }) => {
    const { toast, reloadScripts } = useStore.getState()
    // The card goes at once, while the toast waits until the scripts have been reloaded.
    useAssistente.setState({ cartao: null })
    await reloadScripts()
    toast({
      kind: 'success',
      title: t('playground.assistente.card.toast.salvo'),
      message: t('playground.assistente.card.toast.salvo_msg', { titulo: title }),
    })
  })
}
