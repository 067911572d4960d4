import { Alert, IconButton, sci, useI18n } from '../../../shell'
import { chooseTime, isReading } from '../../planes/frames'
import { frameSeconds } from '../../planes/series'
import { useView, useViewState } from '../../planes/view'

/** Plays the frames of a series, or chooses one. */
export function TimeSection() {
  return useView().volume.timePoints > 1 && <Time />
}

function Time() {
  const view = useView()
  const { t } = useI18n()
  const { timePoints, header } = view.volume
  const time = useViewState((state) => state.time)
  const playing = useViewState((state) => state.playing)
  const error = useViewState((state) => state.frameError)
  const reading = useViewState(isReading)
  const tr = frameSeconds(header)
  return (
    <section>
      <h3>{t('nifti.tempo.titulo')}</h3>
      {error !== null && (
        <Alert kind="error" title={t('nifti.tempo.erro_titulo')}>
          {error}
        </Alert>
      )}
      <div className="line time">
        <IconButton
          size="sm"
          title={t(playing ? 'nifti.tempo.pausar' : 'nifti.tempo.reproduzir')}
          onClick={() => view.setState({ playing: !playing })}
        >
          {playing ? '⏸' : '▶'}
        </IconButton>
        <input
          className="slider"
          type="range"
          max={timePoints - 1}
          value={time}
          aria-label={t('nifti.tempo.aria')}
          onChange={({ target }) => chooseTime(view, target.valueAsNumber)}
        />
        <span>
          {time + 1}/{timePoints}
        </span>
      </div>
      <p className="small dim">
        {t('nifti.tempo.volume', { atual: time + 1, total: timePoints })}
        {' · '}
        {tr ? t('nifti.tempo.tr', { tr: sci(tr) }) : t('nifti.tempo.sem_tr')}
        {reading && ` · ${t('nifti.tempo.carregando')}`}
      </p>
    </section>
  )
}
