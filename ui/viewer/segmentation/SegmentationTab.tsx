import { useEffect } from 'react'
import { Alert, Button, ConfirmDialog, openLab, useI18n } from '../../shell'
import { Slider } from '../kit'
import { useView } from '../planes/view'
import { useToolOfAddress } from './chooseTool'
import { abrirMascara } from './files'
import { followEditor } from './followEditor'
import { destravarProposta, isLocked } from './review/actions'
import { PainelRevisao } from './review/PainelRevisao'
import { ProposalSection } from './review/ProposalSection'
import { SegmentEditor } from './SegmentEditor'
import { editorOf, isBusy, isUnsaved, useEditor } from './state'
import './review/review.css'

export function SegmentationTab() {
  const view = useView()
  useEffect(() => followEditor(view), [view])
  useToolOfAddress()
  const review = useEditor((state) => state.revisao)
  return (
    <div className={review ? 'columns' : undefined}>
      <div className="column">
        <SegmentEditor />
      </div>
      <div className="column">
        {review && <ProposalSection review={review} />}
        {review?.modelo ? <PainelRevisao review={review} /> : <NoReview hasProposal={review !== null} />}
        <Mask />
      </div>
      <Question />
    </div>
  )
}

/** Why nothing can be signed here. */
function NoReview({ hasProposal }: { hasProposal: boolean }) {
  const view = useView()
  const locked = useEditor(({ estado }) => estado !== null && isLocked(estado))
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('revisao.titulo')}</h3>
      {hasProposal ? (
        <Alert
          title={t('mascara.revisao.sem_modelo.titulo')}
          action={
            locked && (
              <Button size="sm" onClick={() => destravarProposta(view)}>
                {t('revisao.travada.destravar')}
              </Button>
            )
          }
        >
          {t('mascara.revisao.sem_modelo.texto')}
        </Alert>
      ) : (
        <p className="small dim">
          {t('mascara.revisao.ausente')} {t('mascara.revisao.ausente.como')}
        </p>
      )}
    </section>
  )
}

/** The file side of the mask, and how it is seen. */
function Mask() {
  const view = useView()
  const { t } = useI18n()
  const opacity = useEditor((state) => state.opacidade)
  const saved = useEditor((state) => state.lastMask)
  const opening = useEditor((state) => state.abrindo)
  const busy = useEditor(isBusy)
  const unsaved = useEditor(isUnsaved)
  const percent = Math.round(opacity * 100)
  return (
    <section>
      <div className="buttons">
        <Button size="sm" icon="📂" loading={opening} disabled={busy} onClick={() => abrirMascara(view)}>
          {t('nifti.segmentacao.carregar')}
        </Button>
        {saved && (
          <Button
            size="sm"
            icon="⚗"
            disabled={unsaved}
            title={unsaved ? t('nifti.segmentacao.salve_antes') : undefined}
            onClick={() => openLab({ files: [view.volume.filePath, saved] })}
          >
            {t('nifti.segmentacao.usar_no_laboratorio')}
          </Button>
        )}
      </div>
      {saved && unsaved && <p className="small faint">{t('nifti.segmentacao.salve_antes')}</p>}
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
      danger={!question?.harmless}
      title={question && t(question.titulo)}
      message={question && t(question.texto, question.valores)}
      confirmLabel={question ? t(question.confirmar) : undefined}
      onConfirm={() => question?.answer(true)}
      onCancel={() => question?.answer(false)}
    />
  )
}
