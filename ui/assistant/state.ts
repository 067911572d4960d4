import { create } from 'zustand'
import type { AssistantContext, AssistantReply, AssistantStatus } from '../../shared/assistant'
import type { TextKey } from '../../shared/i18n'
import type { RScriptMeta } from '../../shared/scripts'
import { api, t, tellFailure, unwrap, useStore } from '../shell'

/** New code, the editor's own made better, or an analysis card. */
type Mode = 'novo' | 'melhorar' | 'card'

interface AssistantState {
  /** null until an answer, and after a failed question. */
  status: AssistantStatus | null
  verificandoStatus: boolean
  erroStatus: string | null
  pasta: string | null
  /** The summary of the folder, as it will be sent. */
  contexto: AssistantContext | null
  escaneando: boolean
  erroPasta: string | null
  /** Whether the whole summary is shown. */
  verEnvio: boolean
  pedido: string
  gerando: Mode | null
  /** When the last request was sent. */
  askedAt: number
  erro: string | null
  /** Proposed code. */
  resposta: AssistantReply | null
  /** A proposed analysis card. */
  cartao: AssistantReply | null
  salvandoCartao: boolean
}

const INITIAL: AssistantState = {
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
  askedAt: 0,
  erro: null,
  resposta: null,
  cartao: null,
  salvandoCartao: false,
}

/** What a screen decides for itself. */
interface Face {
  /** Whether the summary of the last folder stays while the next one is read. */
  keepsSummary: boolean
  chooseFolder: TextKey
  folderFailed: TextKey
  saveFailed: TextKey
}

/** What one screen knows of the assistant. It outlives the screen, as answers may take minutes, and not the account. */
export function createAssistant(face: Face) {
  const useAssistente = create<AssistantState>()(() => INITIAL)
  const { getState: get, setState: set } = useAssistente
  /** Answers that were asked for by somebody who has signed out reach nobody. */
  let visit = 0
  let scans = 0
  let scanned: Promise<unknown> | undefined

  useStore.subscribe(({ auth }, before) => {
    if (auth.state !== 'signed-out' || before.auth.state !== 'signed-in') return
    visit++
    scans++
    set(INITIAL, true)
  })

  async function verificarStatus() {
    if (get().verificandoStatus) return
    const mine = visit
    set({ verificandoStatus: true, erroStatus: null })
    const answer = await api.assistant.status()
    if (mine !== visit) return
    set({
      verificandoStatus: false,
      ...(answer.ok ? { status: answer.data } : { status: null, erroStatus: answer.error }),
    })
  }

  async function escolherPasta() {
    const mine = visit
    try {
      const pasta = await api.settings.chooseFolder(t(face.chooseFolder))
      if (pasta && mine === visit) await examinarPasta(pasta)
    } catch (error) {
      tellFailure(face.folderFailed, error)
    }
  }

  async function examinarPasta(pasta: string) {
    const scan = ++scans
    set({ pasta, erroPasta: null, escaneando: true, verEnvio: false })
    if (!face.keepsSummary) set({ contexto: null })
    const scanning = api.assistant.scan(pasta)
    scanned = scanning
    const answer = await scanning
    if (scan !== scans) return
    set({
      escaneando: false,
      ...(answer.ok ? { contexto: answer.data } : { contexto: null, erroPasta: answer.error }),
    })
  }

  function descartarPasta() {
    scans++
    set({ pasta: null, contexto: null, erroPasta: null, escaneando: false, verEnvio: false })
  }

  /** A folder that is still being read goes along. A failure leaves the last proposal as it is. */
  async function ask(gerando: Mode, prompt: string, codigoAtual?: string) {
    const mine = visit
    const destino = gerando === 'card' ? 'card' : 'playground'
    set({ gerando, askedAt: Date.now(), erro: null })
    await scanned
    if (mine !== visit) return
    const { contexto } = get()
    const answer = await api.assistant.generate({ prompt, destino, codigoAtual, contexto })
    if (mine !== visit) return
    set({ gerando: null })
    if (!answer.ok) set({ erro: answer.error })
    else set(destino === 'card' ? { cartao: answer.data } : { resposta: answer.data })
  }

  /** Keeps the proposed card among the person's own, and hands it on. */
  async function salvarCartao(use: (saved: RScriptMeta) => Promise<void>) {
    const { cartao, salvandoCartao } = get()
    if (!cartao || salvandoCartao) return
    const mine = visit
    set({ salvandoCartao: true })
    try {
      const saved = unwrap(await api.scripts.create({ code: cartao.code }))
      if (mine === visit) await use(saved)
    } catch (error) {
      if (mine === visit) tellFailure(face.saveFailed, error)
    } finally {
      if (mine === visit) set({ salvandoCartao: false })
    }
  }

  return { useAssistente, verificarStatus, escolherPasta, examinarPasta, descartarPasta, ask, salvarCartao }
}
