import { ModalLicenca, type Weights } from '../models'
import { descricaoVisivel } from '../runs'
import { Button, ConfirmDialog, Modal, urlDeArquivo, useI18n } from '../shell'
import { restaurarOriginal } from './cards'
import { abrirNoNavegador, mostrarNaPasta } from './paths'
import { useLab } from './state'

export function Dialogs({ pesos }: { pesos: Weights }) {
  const { t } = useI18n()
  const confirmandoRestaurar = useLab((state) => state.confirmandoRestaurar)
  return (
    <>
      <Ampliado />
      <ConfirmDialog
        open={confirmandoRestaurar}
        danger
        title={t('laboratorio.restaurar.titulo')}
        message={t('laboratorio.restaurar.mensagem')}
        confirmLabel={t('laboratorio.restaurar.confirmar')}
        onConfirm={restaurarOriginal}
        onCancel={() => useLab.setState({ confirmandoRestaurar: false })}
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

function Ampliado() {
  const { t } = useI18n()
  const artefato = useLab((state) => state.ampliado)
  if (!artefato) return null
  const { path } = artefato
  const description = descricaoVisivel(artefato.description)
  const title = artefato.title || t('laboratorio.grafico.titulo')
  const close = () => useLab.setState({ ampliado: null })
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
