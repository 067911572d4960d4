/*
 * Lists the analyses of one model in a dialog, one button for each, and hands the id of the
 * pressed one to `onChoose`. It closes nothing by itself: the parent takes it away on either
 * callback.
 */
import type { ModelCatalogEntry } from '../../shared/models'
import { Button, Modal, resumoDoScript, tituloDoScript, useI18n, useStore } from '../shell'

interface EscolhaDeCartaoProps {
  entry: ModelCatalogEntry
  onChoose: (card: string) => void
  onClose: () => void
}

/** Which of a model's analyses to open. */
export function EscolhaDeCartao({
  entry: { titulo, cartoes = [] },
  onChoose,
  onClose,
}: EscolhaDeCartaoProps) {
  const { t } = useI18n()
  const scripts = useStore((state) => state.scripts)
  return (
    <Modal
      open
      width="narrow"
      title={t('galeria.cartoes.titulo', { modelo: titulo })}
      onClose={onClose}
      footer={
        <Button variant="ghost" onClick={onClose}>
          {t('acao.fechar')}
        </Button>
      }
    >
      <p className="dim">{t('galeria.cartoes.texto')}</p>
      {cartoes.map((id) => {
        // The store may lack a script that the model names. Its id then stands in place of the
        // title and the summary is left out, but it can still be chosen.
        const card = scripts.find((script) => script.id === id)
        return (
          <button key={id} type="button" className="item" onClick={() => onChoose(id)}>
            <b>{card ? tituloDoScript(t, card) : id}</b>
            {card && <div className="dim small">{resumoDoScript(t, card)}</div>}
            <div className="mono faint small">{id}</div>
          </button>
        )
      })}
    </Modal>
  )
}
