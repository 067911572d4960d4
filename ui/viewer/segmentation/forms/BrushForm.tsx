import { useI18n } from '../../../shell'
import { Choice } from '../../kit'
import { isBusy, useEditor } from '../state'
import { inMm, ParameterSlider, useParameter } from './controls'

const SHAPES = [
  ['esfera', true],
  ['disco', false],
] as const

export function BrushForm() {
  const { t } = useI18n()
  const [esfera3D, setSphere] = useParameter('esfera3D')
  const busy = useEditor(isBusy)
  return (
    <div className="short">
      <ParameterSlider
        of="raioMm"
        label="segmentacao.pincel.raio"
        name="segmentacao.pincel.raio_aria"
        min={0.5}
        max={30}
        step={0.5}
        text={inMm}
      />
      <div className="line">
        <span>{t('segmentacao.pincel.forma')}</span>
        <div className="wide">
          <fieldset className="group" aria-label={t('segmentacao.pincel.forma')}>
            {SHAPES.map(([shape, isSphere]) => (
              <Choice
                key={shape}
                chosen={esfera3D === isSphere}
                title={t(`segmentacao.pincel.${shape}_dica`)}
                disabled={busy}
                onClick={() => setSphere(isSphere)}
              >
                {t(`segmentacao.pincel.${shape}`)}
              </Choice>
            ))}
          </fieldset>
          <span className="faint">{t(`segmentacao.pincel.${esfera3D ? 'esfera' : 'disco'}_dica`)}</span>
        </div>
      </div>
    </div>
  )
}
