import { useStore } from 'zustand'
import { Alert, Icon, number, Spinner, Switch, sci, useI18n } from '../../shell'
import { chooseTime } from '../planes/frames'
import { frameSeconds, seriesOf } from '../planes/series'
import { useView, useViewState } from '../planes/view'
import { SeriePanel } from './SeriePanel'

/** Below the planes of a series: the course of the voxel under the cross-hair. */
export function SeriesStrip() {
  const view = useView()
  const { t } = useI18n()
  const store = seriesOf(view)
  const { shown, loading, series, error } = useStore(store)
  const time = useViewState((state) => state.time)
  const resumo = series?.resumo
  return (
    <section className="series">
      <div className="section-head">
        <Icon>📈</Icon>
        <h3>{t('nifti.serie.titulo')}</h3>
        {series && <span>{t('nifti.serie.voxel', { coord: series.voxel.join(', ') })}</span>}
        {resumo && (
          <>
            <span>
              {t('nifti.serie.media')} <b>{sci(resumo.media)}</b>
            </span>
            <span>
              {t('nifti.serie.dp')} <b>{sci(resumo.desvio)}</b>
            </span>
            <span title={t('nifti.serie.cv_dica')}>
              {t('nifti.serie.cv')} <b>{Number.isFinite(resumo.cv) ? `${number(resumo.cv, 2)} %` : '—'}</b>
            </span>
          </>
        )}
        {loading && <Spinner />}
        <span className="spacer" />
        <Switch
          label={t('nifti.serie.mostrar')}
          checked={shown}
          onChange={(shown) => store.setState({ shown })}
        />
      </div>
      {shown &&
        (error ? (
          <Alert kind="error" title={t('nifti.serie.erro_titulo')}>
            {error}
          </Alert>
        ) : series ? (
          <SeriePanel
            serie={series}
            tr={frameSeconds(view.volume.header)}
            atual={time}
            onEscolher={(frame) => chooseTime(view, frame)}
          />
        ) : (
          <p className="waiting">{t(loading ? 'nifti.serie.carregando' : 'nifti.serie.vazio')}</p>
        ))}
    </section>
  )
}
