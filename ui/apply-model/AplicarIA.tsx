import { useState } from 'react'
import { Button, useI18n } from '../shell'
import './applyModel.css'
import { ModelChoice } from './ModelChoice'
import { PreExecucaoModelo } from './PreExecucaoModelo'
import type { ApplyAiDocument } from './participants'
import type { ModelRankItem } from './ranking'
import { openApplyModel, useChooser } from './state'

export interface AplicarIAProps {
  /** The open documents, in the order of their tabs. */
  documentos: ApplyAiDocument[]
  ativoPath: string | undefined
  /** The view that offers the button; kept with the run. */
  origem?: string
}

/** The way from an open document to a model's run: a button, the choice of a model, and what is checked before. */
export function AplicarIA({ documentos, ativoPath, origem = 'visualizador' }: AplicarIAProps) {
  const { t } = useI18n()
  const open = useChooser((state) => state.open)
  const [chosen, setChosen] = useState<ModelRankItem | null>(null)
  const ativo = documentos.find(({ path }) => path === ativoPath)
  const close = () => {
    setChosen(null)
    useChooser.setState({ open: false })
  }
  return (
    <>
      <Button
        size="sm"
        icon="🧠"
        title={t(ativo ? 'aplicar_ia.acao.abrir_dica' : 'aplicar_ia.acao.abrir_sem_dado')}
        disabled={!ativo}
        onClick={openApplyModel}
      >
        {t('aplicar_ia.acao.abrir')}
      </Button>
      {open && ativo && !chosen && (
        <ModelChoice documentos={documentos} ativo={ativo} onChoose={setChosen} onClose={close} />
      )}
      {open && chosen && (
        <PreExecucaoModelo item={chosen} origem={origem} onCancelar={() => setChosen(null)} onRodar={close} />
      )}
    </>
  )
}
