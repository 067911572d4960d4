/*
 * Holds the dialogs of the lab screen: the enlarged plot, the question before code is restored and
 * the licence terms of a model. The first two open from the lab store, so any part of the screen
 * can raise them by setting a field. The licence dialog is driven by the `pesos` object the caller
 * passes in.
 */
import { useEffect } from 'react'
import { ModalLicenca, type Weights } from '../models'
import { descricaoVisivel } from '../runs'
import { Button, ConfirmDialog, Modal, urlDeArquivo, useI18n } from '../shell'
import { restaurarOriginal } from './cards'
import { abrirNoNavegador, mostrarNaPasta } from './paths'
import { useLab } from './state'

export function Dialogs({ pesos }: { pesos: Weights }) {
  const { t } = useI18n()
  const confirmingRestore = useLab((state) => state.confirmingRestore)
  // Whoever leaves the screen leaves the question unanswered.
  useEffect(() => () => useLab.setState({ confirmingRestore: false }), [])
  return (
    <>
      <Enlarged />
      <ConfirmDialog
        open={confirmingRestore}
        danger
        title={t('laboratorio.restaurar.titulo')}
        message={t('laboratorio.restaurar.mensagem')}
        confirmLabel={t('laboratorio.restaurar.confirmar')}
        onConfirm={restaurarOriginal}
        onCancel={() => useLab.setState({ confirmingRestore: false })}
      />
      <ModalLicenca
        entry={pesos.termos}
        ocupado={pesos.accepting}
        onFechar={pesos.closeTerms}
        onAceitar={pesos.acceptTerms}
        onAbrirTexto={abrirNoNavegador}
      />
    </>
  )
}

/**
 * Open for as long as the store holds an artifact, and not rendered otherwise.
 */
function Enlarged() {
  const { t } = useI18n()
  const artefato = useLab((state) => state.enlarged)
  if (!artefato) return null
  // Without a path there is no image to show and no folder to point to, so a text takes the
  // picture's place and the folder button is left out.
  const { path } = artefato
  const description = descricaoVisivel(artefato.description)
  // `||` also replaces an empty title, which matters because the title serves as the image's
  // alternative text as well.
  const title = artefato.title || t('laboratorio.grafico.titulo')
  // Clearing the store field is what closes the dialog; its own close action and the footer button
  // share this.
  const close = () => useLab.setState({ enlarged: null })
  return (
    <Modal
      open
      width="wide"
      title={title}
      onClose={close}
      footer={
        <>
          {path && (
            <Button onClick={() => mostrarNaPasta(path)}>{t('laboratorio.acao.mostrar_pasta')}</Button>
          )}
          <Button variant="primary" onClick={close}>
            {t('acao.fechar')}
          </Button>
        </>
      }
    >
      {path ? (
        <img className="enlarged" src={urlDeArquivo(path)} alt={title} />
      ) : (
        <p className="dim">{t('laboratorio.grafico.sem_imagem')}</p>
      )}
      {description && <p className="small dim">{description}</p>}
    </Modal>
  )
}
