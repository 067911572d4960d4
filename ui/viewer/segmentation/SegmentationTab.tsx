import { useEffect } from 'react'
import { Button, ConfirmDialog, openLab, useI18n } from '../../shell'
import { Slider } from '../volume/Slider'
import { useView } from '../volume/view'
import { useToolOfAddress } from './choose'
import { abrirMascara } from './files'
import { followEditor } from './follow'
import { SegmentEditor } from './SegmentEditor'
import { editorOf, isBusy, useEditor } from './state'

export function SegmentationTab() {
  const view = useView()
  useEffect(() => followEditor(view), [view])
  useToolOfAddress()
  return (
    <>
      <SegmentEditor />
      <Mask />
      <Question />
    </>
  )
}

/** The file side of the mask, and how it is seen. */
function Mask() {
  const view = useView()
  const { t } = useI18n()
  const opacity = useEditor((state) => state.opacidade)
  const saved = useEditor((state) => state.ultimaMascara)
  const opening = useEditor((state) => state.abrindo)
  const busy = useEditor(isBusy)
  const percent = Math.round(opacity * 100)
  return (
    <section>
      <div className="buttons">
        <Button size="sm" icon="📂" loading={opening} disabled={busy} onClick={() => abrirMascara(view)}>
          {t('nifti.segmentacao.carregar')}
        </Button>
        {saved && (
          <Button size="sm" icon="⚗" onClick={() => openLab({ files: [view.volume.filePath, saved] })}>
            {t('nifti.segmentacao.usar_no_laboratorio')}
          </Button>
        )}
      </div>
      <Slider
        label={t('nifti.sobreposicao.opacidade')}
        min={0}
        max={1}
        step={0.05}
        value={opacity}
        text={`${percent}%`}
        onMove={(opacidade) => editorOf(view).setState({ opacidade })}
      />
      <p className="small faint">{t('nifti.segmentacao.dica')}</p>
    </section>
  )
}

function Question() {
  const { t } = useI18n()
  const question = useEditor((state) => state.pergunta)
  return (
    <ConfirmDialog
      open={question !== null}
      danger
      title={question && t(question.titulo)}
      message={question && t(question.texto, question.valores)}
      confirmLabel={question ? t(question.confirmar) : undefined}
      onConfirm={() => question?.answer(true)}
      onCancel={() => question?.answer(false)}
    />
  )
}
