/*
 * Renders the state of a model's weights and the actions which that state allows. weightsOf
 * reduces the entry and its status to one word, and that word picks the tag, the button, the
 * progress bar and the sentence below them. A download goes through useModelos and leaves its
 * failure in local state; reading and accepting the terms goes through useWeights, which is given
 * the same modelos object and feeds the licence dialog.
 */
import { useState } from 'react'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { IpcFailure } from '../../shared/result'
import {
  CODIGO_CANCELADO,
  ModalLicenca,
  needsAcceptance,
  porcentagem,
  useModelos,
  useWeights,
} from '../models'
import { Alert, Button, fileSize, navigate, openExternal, ProgressBar, ROUTES, Tag, useI18n } from '../shell'
import { weightsOf } from './weights'

/** Whether the model's weights are on this machine, and how they get there. */
export function WeightsSection({ modelo, status }: { modelo: ModelCatalogEntry; status: ModelStatus }) {
  const { t } = useI18n()
  const modelos = useModelos()
  const pesos = useWeights(modelos)
  // Spins the download button while the call made here is pending. Once weights is 'baixando',
  // that button gives way to the bar and the cancel button.
  const [busy, setBusy] = useState(false)
  // The whole failed answer is kept, not just its text: its code decides below between a plain
  // notice for a cancellation and an error with a title.
  const [failure, setFailure] = useState<IpcFailure | null>(null)
  const weights = weightsOf(modelo, status)
  const tamanho = fileSize(modelo.bytes)

  async function download() {
    setBusy(true)
    // A new attempt starts without the message of the one before.
    setFailure(null)
    const answer = await modelos.baixar(modelo.id)
    if (!answer.ok) setFailure(answer)
    setBusy(false)
  }

  // Of the five values told apart here, 'baixar', 'baixando' and 'pasta' bring a button, 'pronto'
  // and 'sem_origem' none. The licence button depends on needsAcceptance instead. For 'pasta' the
  // sentence comes out as false, which React renders as nothing.
  return (
    <section>
      <div className="section-head">
        <h3>{t('aplicar_ia.peso.titulo', { tamanho })}</h3>
        {weights === 'pronto' && <Tag variant="ok">{t('aplicar_ia.peso.pronto')}</Tag>}
        <span className="spacer" />
        {needsAcceptance(modelo, status) && (
          <Button
            size="sm"
            variant="ghost"
            title={t('modelos.acao.ler_licenca_dica')}
            onClick={() => pesos.readTerms(modelo.id)}
          >
            {t('modelos.acao.ler_licenca')}
          </Button>
        )}
        {weights === 'baixando' && (
          <Button size="sm" variant="danger" onClick={() => modelos.cancelar(modelo.id)}>
            {t('acao.cancelar')}
          </Button>
        )}
        {weights === 'baixar' && (
          <Button
            size="sm"
            icon="⬇"
            title={t('aplicar_ia.peso.baixar_dica', { tamanho })}
            loading={busy}
            onClick={download}
          >
            {t('aplicar_ia.peso.baixar', { tamanho })}
          </Button>
        )}
        {weights === 'pasta' && (
          <Button size="sm" onClick={() => navigate(ROUTES.models, { modelo: modelo.id })}>
            {t('modelos.acao.instalar_local')}
          </Button>
        )}
      </div>
      {weights === 'baixando' && <ProgressBar thin value={porcentagem(status)} label={modelo.titulo} />}
      <p className="dim small">
        {weights === 'pronto'
          ? t('aplicar_ia.peso.guardado')
          : weights === 'sem_origem'
            ? t('modelos.acao.sem_origem')
            : weights !== 'pasta' && t('aplicar_ia.peso.antes')}
      </p>
      {failure?.code === CODIGO_CANCELADO && <Alert>{failure.error}</Alert>}
      {failure && failure.code !== CODIGO_CANCELADO && (
        <Alert kind="error" title={t('aplicar_ia.erro.titulo')}>
          {failure.error}
        </Alert>
      )}
      <ModalLicenca
        entry={pesos.termos}
        ocupado={pesos.accepting}
        onFechar={pesos.closeTerms}
        onAceitar={pesos.acceptTerms}
        onAbrirTexto={(address) => openExternal(address, 'laboratorio.toast.abrir_erro')}
      />
    </section>
  )
}
