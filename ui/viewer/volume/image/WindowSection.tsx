import { Button, Field, Select, useI18n } from '../../../shell'
import { Histogram, limitText, NumberField, presetsFor, Slider, writtenLimit } from '../../kit'
import { setWindowSafe, useView, useViewState } from '../../planes/view'
import { reachOf } from '../../planes/window'

/** Which values are drawn from black to white. */
export function WindowSection() {
  const view = useView()
  const { t } = useI18n()
  const { min, max, p2, p98 } = view.volume.stats
  return (
    <section>
      <div className="section-head">
        <h3>{t('nifti.janela.titulo')}</h3>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t('nifti.janela.automatico_dica')}
          onClick={() => setWindowSafe(view, p2, p98)}
        >
          {t('nifti.janela.automatico')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('nifti.janela.maximo_dica')}
          onClick={() => setWindowSafe(view, min, max)}
        >
          {t('nifti.janela.maximo')}
        </Button>
      </div>
      <Limits />
      <Presets />
    </section>
  )
}

function Limits() {
  const view = useView()
  const { t } = useI18n()
  const { histogram } = view.volume.stats
  const { min, max } = reachOf(view.volume.stats)
  const window = useViewState((state) => state.window)
  const { low, high } = window
  const text = (limit: number) => limitText(limit, view.volume)
  const set = (low: number, high: number) => setWindowSafe(view, low, high)
  const setLow = (value: number) => set(value, high)
  const setHigh = (value: number) => set(low, value)
  const range = { min, max, step: Math.max((max - min) / 1000, 1e-6) }
  return (
    <>
      <Histogram
        counts={histogram.counts}
        // The middles of the bars.
        first={histogram.bins[0]!}
        last={histogram.bins.at(-1)!}
        limits={window}
        onLimits={set}
        label={t('nifti.histograma.aria')}
        title={t('nifti.histograma.dica')}
        jumps
      />
      <div className="ends">
        <span>{text(low)}</span>
        <span>{t('nifti.janela.histograma_dica')}</span>
        <span>{text(high)}</span>
      </div>
      <Slider
        label={t('nifti.janela.inferior')}
        name={t('nifti.janela.inferior_aria')}
        {...range}
        value={low}
        text={text(low)}
        onMove={setLow}
      />
      <Slider
        label={t('nifti.janela.superior')}
        name={t('nifti.janela.superior_aria')}
        {...range}
        value={high}
        text={text(high)}
        onMove={setHigh}
      />
      <div className="two">
        <NumberField
          label={t('nifti.janela.campo_inferior')}
          value={writtenLimit(low, view.volume)}
          onCommit={setLow}
        />
        <NumberField
          label={t('nifti.janela.campo_superior')}
          value={writtenLimit(high, view.volume)}
          onCommit={setHigh}
        />
      </div>
    </>
  )
}

function Presets() {
  const view = useView()
  const { t } = useI18n()
  const presets = presetsFor(view.volume, t)
  return (
    <Field label={t('nifti.janela.predefinicoes')}>
      {/* Nothing stays chosen, so that the same one can be applied again. */}
      <Select
        label={t('nifti.janela.predefinicoes_aria')}
        value={-1}
        options={[[-1, t('nifti.janela.escolher')], ...presets.map(({ label }, i) => [i, label] as const)]}
        onChange={(i) => {
          const preset = presets[i]
          if (preset) setWindowSafe(view, preset.low, preset.high)
        }}
      />
    </Field>
  )
}
