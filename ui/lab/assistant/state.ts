/*
 * Ties the assistant to the lab: asks it for a card, tells what stands in the way of asking, and
 * opens a saved answer in the editor. createAssistant supplies the store and the basic actions;
 * the functions here add the lab's conditions and the steps that follow a save.
 */
import { createAssistant } from '../../assistant'
import { type Translate, t, useStore } from '../../shell'
import { openNewCard } from '../cards'
import { useLab } from '../state'

const assistant = createAssistant({
  keepsSummary: true,
  chooseFolder: 'laboratorio.assistente.pasta.dialogo',
  folderFailed: 'laboratorio.assistente.pasta.seletor_erro',
  saveFailed: 'laboratorio.assistente.resposta.salvar_erro',
})

export const { useAssistente, examinarPasta } = assistant
export const consultarAssistente = assistant.verificarStatus
export const escolherPastaIA = assistant.escolherPasta

export async function gerarComIA() {
  const state = useAssistente.getState()
  // Checked again at the moment of asking, against the current store, so a caller need not have
  // checked first.
  if (motivoIA(t, state) === null) await assistant.ask('card', state.pedido.trim())
}

/** Why nothing can be asked now; null when it can. A failed question about the status stops nobody. */
export function motivoIA(t: Translate, state: ReturnType<typeof useAssistente.getState>): string | null {
  // A failed status query leaves status empty but sets erroStatus, so it passes this line and the
  // next one, where undefined is not false.
  if (!state.status && !state.erroStatus) return t('laboratorio.assistente.bloqueio.verificando')
  if (state.status?.available === false) return t('laboratorio.assistente.bloqueio.indisponivel')
  if (state.escaneando) return t('laboratorio.assistente.bloqueio.examinando')
  if (state.gerando) return t('laboratorio.assistente.bloqueio.em_andamento')
  return state.pedido.trim() ? null : t('laboratorio.assistente.bloqueio.sem_pedido')
}

export function salvarComoCard() {
  return assistant.salvarCartao(async ({ id, title }) => {
    const { toast, reloadScripts } = useStore.getState()
    await reloadScripts()
    await openNewCard(id)
    // Cleared after both awaits, so the proposal stays in the store until the new card has been
    // loaded.
    useAssistente.setState({ cartao: null })
    useLab.setState({ abaCentro: 'parametros' })
    toast({
      kind: 'success',
      title: t('laboratorio.assistente.resposta.salvo.titulo'),
      message: t('laboratorio.assistente.resposta.salvo.texto', { titulo: title }),
    })
  })
}
