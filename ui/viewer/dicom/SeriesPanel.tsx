import { number, Scroll, Tag, useI18n } from '../../shell'
import { useDicom, useDicomState } from './live'
import { selectSeries } from './moves'
import './series.css'

export function SeriesPanel() {
  const { t, tn } = useI18n()
  const { change } = useDicom()
  const list = useDicomState((state) => state.seriesList)
  const active = useDicomState((state) => state.a.seriesIndex)
  const inB = useDicomState((state) => (state.comparando ? state.b.seriesIndex : -1))
  const truncated = list.some((series) => series.truncated)
  return (
    <aside className="series" aria-label={t('dicom.series.titulo')}>
      <div className="head">
        <h3>{t('dicom.series.titulo')}</h3>
        <span className="faint small">{number(list.length)}</span>
      </div>
      {truncated && <p className="truncated">{t('dicom.series.incompleta')}</p>}
      <Scroll>
        {list.map(({ seriesInstanceUid, seriesDescription, seriesNumber, modality, instances }, index) => {
          const [first] = instances
          return (
            <button
              key={seriesInstanceUid}
              type="button"
              className={index === active ? 'item active' : 'item'}
              aria-current={index === active || undefined}
              title={seriesDescription}
              onClick={() => change(selectSeries, 'a', index)}
            >
              <b className="cut">{seriesDescription}</b>
              <span className="dim">
                {tn('dicom.imagens', instances.length)}
                {first && ` · ${first.columns}×${first.rows}`}
              </span>
              <span>
                <Tag>{modality}</Tag>
                {seriesNumber !== null && <Tag>#{seriesNumber}</Tag>}
              </span>
              {index === inB && <Tag variant="mod">{t('dicom.series.painel_b')}</Tag>}
              {instances.some(({ supported }) => !supported) && (
                <Tag variant="warn">{t('dicom.series.comprimida')}</Tag>
              )}
            </button>
          )
        })}
      </Scroll>
    </aside>
  )
}
