import { useState } from 'react'
import { api, t, tellFailure, useStore } from '../shell'
import { CODIGO_CANCELADO, type Models } from './useModelos'

/** The actions on the weights of a card's models, and what is under way. */
export function useWeights(modelos: Models) {
  const [ocupado, setOcupado] = useState<string | null>(null)
  const [cancelando, setCancelando] = useState<string | null>(null)
  const [termos, setTermos] = useState<string | null>(null)
  const [accepting, setAccepting] = useState(false)
  const { toast } = useStore.getState()

  async function baixar(id: string) {
    const entry = modelos.porId.get(id)
    if (!entry) return
    setOcupado(id)
    const answer = await modelos.baixar(id)
    setOcupado(null)
    if (answer.ok)
      toast({
        kind: 'success',
        title: t('modelos.toast.pronto.titulo'),
        message: t('modelos.toast.pronto.mensagem', { titulo: entry.titulo }),
      })
    else if (answer.code !== CODIGO_CANCELADO) tellFailure('modelos.toast.erro', answer.error)
  }

  /** For weights that nobody serves: people have made them. */
  async function instalar(id: string) {
    const entry = modelos.porId.get(id)
    if (!entry) return
    const { titulo } = entry
    const pasta = await api.settings.chooseFolder(t('modelos.acao.instalar_local_titulo', { titulo }))
    if (!pasta) return
    setOcupado(id)
    const answer = await modelos.instalarLocal(id, pasta)
    setOcupado(null)
    if (answer.ok)
      toast({
        kind: 'success',
        title: t('modelos.toast.instalar_local_ok.titulo'),
        message: t('modelos.toast.instalar_local_ok.mensagem', { titulo, pasta }),
      })
    else tellFailure('modelos.toast.instalar_local_erro', answer.error)
  }

  async function cancelar(id: string) {
    const entry = modelos.porId.get(id)
    if (!entry) return
    setCancelando(id)
    const answer = await modelos.cancelar(id)
    setCancelando(null)
    if (answer.ok)
      toast({
        kind: 'info',
        title: t('modelos.toast.cancelado.titulo'),
        message: t('modelos.toast.cancelado.mensagem', { titulo: entry.titulo }),
      })
    else tellFailure('modelos.toast.cancelar_erro', answer.error)
  }

  async function acceptTerms() {
    if (!termos || !modelos.porId.has(termos)) return setTermos(null)
    setAccepting(true)
    const answer = await modelos.aceitarLicenca(termos)
    setAccepting(false)
    if (!answer.ok) return tellFailure('modelos.toast.licenca_erro', answer.error)
    setTermos(null)
    await baixar(termos)
  }

  return {
    ocupado,
    cancelando,
    baixar,
    instalar,
    cancelar,
    /** The model whose terms are being read. */
    termos: (termos && modelos.porId.get(termos)) || null,
    readTerms: setTermos,
    /** The acceptance is being recorded: the dialog waits for it, not for the download that follows. */
    accepting,
    closeTerms: () => accepting || setTermos(null),
    acceptTerms,
  }
}

export type Weights = ReturnType<typeof useWeights>
