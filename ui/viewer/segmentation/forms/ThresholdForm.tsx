import { useMemo } from 'react'
import { Button, useI18n } from '../../../shell'
import { Histogram, length, NumberField, Slider } from '../../kit'
import { useView, useViewState } from '../../planes/view'
import { aplicarLimiar, descartarPrevia } from '../actions'
import { hasTarget, isBusy, setParameters, useEditor } from '../state'
import { useMillilitres } from './controls'
import { countIntensities } from './histogram'

export function ThresholdForm() {
  return (
    <div className="short">
      <Limits />
      <Preview />
    </div>
  )
}

function Limits() {
  const view = useView()
  const { min, max } = view.volume.stats
  const { data } = useViewState((state) => state.frame)
  const counts = useMemo(() => countIntensities(data, min, max), [data, min, max])
  const low = useEditor((state) => state.parametros.limInf)
  const high = useEditor((state) => state.parametros.limSup)
  const busy = useEditor(isBusy)
  const set = (limInf: number, limSup: number) => {
    if (!busy) setParameters(view, { limInf, limSup })
  }
  return (
    <>
      <Histogram counts={counts} first={min} last={max} limits={{ low, high }} onLimits={set} />
      <Limit which="inferior" value={low} onChange={(value) => set(Math.min(value, high), high)} />
      <Limit which="superior" value={high} onChange={(value) => set(low, Math.max(value, low))} />
    </>
  )
}

interface LimitProps {
  which: 'inferior' | 'superior'
  value: number
  onChange(value: number): void
}

/** To slide within the volume's values, or to type, beyond them too. */
function Limit({ which, value, onChange }: LimitProps) {
  const { t } = useI18n()
  const { min, max } = useView().volume.stats
  const disabled = useEditor(isBusy)
  const name = t(`segmentacao.limiar.${which}_aria`)
  return (
    <Slider
      label={t(`segmentacao.limiar.${which}`)}
      name={name}
      {...{ min, max, value, disabled }}
      step={Math.max((max - min) / 500, 1e-6)}
      text={<NumberField label={name} value={value} onCommit={onChange} disabled={disabled} />}
      onMove={onChange}
    />
  )
}

function Preview() {
  const view = useView()
  const { t, tn } = useI18n()
  const inMillilitres = useMillilitres()
  const preview = useEditor((state) => state.thresholdPreview)
  const isOutdated = useEditor((state) => state.isComputingPreview)
  const canWrite = useEditor(hasTarget)
  const busy = useEditor(isBusy)
  return (
    <>
      <p>
        {isOutdated
          ? t('segmentacao.limiar.previa_calculando')
          : preview
            ? t('segmentacao.limiar.previa', {
                voxels: tn('mascara.voxels', preview.voxels),
                volume: length(inMillilitres(preview.voxels), 2),
              })
            : t('segmentacao.limiar.sem_previa')}
      </p>
      <div className="buttons">
        <Button
          variant="primary"
          disabled={busy || !canWrite || !preview || isOutdated}
          onClick={() => aplicarLimiar(view)}
        >
          {t('segmentacao.limiar.aplicar')}
        </Button>
        <Button variant="subtle" disabled={busy || !preview} onClick={() => descartarPrevia(view)}>
          {t('segmentacao.limiar.descartar')}
        </Button>
      </div>
      <p className="faint">{t('segmentacao.limiar.aplicar_dica')}</p>
    </>
  )
}
