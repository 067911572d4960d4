/*
 * Shows a dialog with the catalogue's models that are ready and not frozen yet, each with a button
 * that passes its id to the caller. One freeze runs at a time: all the freeze buttons are disabled
 * meanwhile, and only the pressed one shows progress. A model leaves the list when the caller
 * passes its id in `frozen`.
 */
import { useState } from 'react'
import { useModelos, useModelStatuses } from '../models'
import { Alert, Button, fileSize, Modal, useI18n, useOneAtATime } from '../shell'

interface ChooseModelProps {
  projeto: string
  /** Ids of the models that are frozen already. */
  frozen: string[]
  /**
   * Should settle only when the freeze is over, because the buttons are released by it.
   */
  onFreeze: (modelId: string) => Promise<void>
  onClose: () => void
}

/** The models whose weights are on the machine and not frozen yet. */
export function ChooseModel({ projeto, frozen, onFreeze, onClose }: ChooseModelProps) {
  const { t, tn } = useI18n()
  const { catalogo } = useModelos()
  // Not cleared afterwards, so it says which row was pressed last; only together with `busy` does
  // it mean that a freeze is going on.
  const [freezing, setFreezing] = useState<string | null>(null)
  const [busy, run] = useOneAtATime()
  // Empty both when no model is ready and when every ready one is frozen; the same notice covers
  // the two cases.
  const candidates = useModelStatuses((estadoDe) =>
    catalogo.filter((entry) => !frozen.includes(entry.id) && estadoDe(entry).state === 'pronto'),
  )
  return (
    <Modal
      open
      title={t('congelados.escolher.titulo')}
      onClose={onClose}
      footer={
        <Button variant="ghost" onClick={onClose}>
          {t('acao.fechar')}
        </Button>
      }
    >
      <div className="choose-model">
        <p className="dim">{t('congelados.escolher.texto', { projeto })}</p>
        {candidates.length === 0 && (
          <Alert title={t('congelados.escolher.vazio.titulo')}>{t('congelados.escolher.vazio.texto')}</Alert>
        )}
        <div className="rows">
          {candidates.map(({ id, titulo, arquivos, bytes }) => (
            <div key={id}>
              <div>
                <div>
                  {titulo} <span className="mono faint">{id}</span>
                </div>
                <div className="faint small">
                  {tn('congelados.escolher.pecas', arquivos.length, { tamanho: fileSize(bytes) })}
                </div>
              </div>
              <Button
                size="sm"
                title={t('congelados.acao.congelar_dica')}
                loading={busy && freezing === id}
                disabled={busy}
                onClick={() => {
                  setFreezing(id)
                  run(() => onFreeze(id))
                }}
              >
                {t('congelados.acao.congelar_este')}
              </Button>
            </div>
          ))}
        </div>
      </div>
    </Modal>
  )
}
