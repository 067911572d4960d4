/*
 * Reads one picture by its path and shows it with the range of components it covers, or a short
 * text while it is being read or when that fails.
 */
import { api, Loading, unwrap, useI18n, useReading } from '../shell'
import type { IcaFigure } from './run'

export function FiguraDoCartao({ figura: { caminho, de, ate } }: { figura: IcaFigure }) {
  const { t } = useI18n()
  const [reading] = useReading(caminho, async (path) => unwrap(await api.img.raster(path)))
  if (reading.state === 'reading') return <Loading text={t('estado.carregando')} />
  if (reading.state === 'failed') return <p className="small dim">{t('ica.figura.ausente')}</p>
  // A width or height of 0 leaves the aspect ratio unset.
  const { dataUrl, width, height } = reading.data
  return (
    <figure>
      <img
        src={dataUrl}
        alt={t('ica.figura.alt', { de, ate })}
        style={{ aspectRatio: width && height ? `${width} / ${height}` : undefined }}
      />
      <figcaption className="small faint">{t('ica.figura.legenda', { de, ate })}</figcaption>
    </figure>
  )
}
