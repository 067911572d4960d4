import { number, sci, useI18n } from '../../shell'
import { useCanvas } from '../kit'
import type { Series } from '../planes/series'

const LEFT = 58
const RIGHT = 14
const TOP = 12
const BOTTOM = 26

interface SeriePanelProps {
  serie: Series | null
  /** Seconds between two frames; null when they are only counted. */
  tr: number | null
  /** The frame on display. */
  atual: number
  onEscolher(frame: number): void
}

/** A voxel's course through the frames; a press chooses one of them. */
export function SeriePanel({ serie, tr, atual, onEscolher }: SeriePanelProps) {
  const { t } = useI18n()
  const values = serie?.values ?? []
  const last = values.length - 1
  const canvas = useCanvas(
    (context, width, height) => {
      const color = (token: string) => getComputedStyle(context.canvas).getPropertyValue(token)
      context.font = `12px ${color('--font-mono')}`
      context.fillStyle = color('--dim')
      const write = (text: string, x: number, y: number, align: CanvasTextAlign) => {
        context.textAlign = align
        context.fillText(text, x, y)
      }
      if (!serie?.resumo) return write(t('nifti.serie.grafico_vazio'), width / 2, height / 2, 'center')

      const { minimo, maximo, media } = serie.resumo
      const margin = (maximo - minimo) * 0.08 || 1
      const [bottom, right] = [height - BOTTOM, width - RIGHT]
      const x = (frame: number) => LEFT + (last > 0 ? frame / last : 0.5) * (right - LEFT)
      const y = (value: number) =>
        bottom - ((value - minimo + margin) / (maximo - minimo + 2 * margin)) * (bottom - TOP)
      const line = (token: string, points: [number, number][], thick = 1) => {
        context.strokeStyle = color(token)
        context.lineWidth = thick
        context.beginPath()
        for (const point of points) context.lineTo(...point)
        context.stroke()
      }
      line('--plot-axis', [
        [LEFT, TOP],
        [LEFT, bottom],
        [right, bottom],
      ])
      context.setLineDash([5, 4])
      line('--faint', [
        [LEFT, y(media)],
        [right, y(media)],
      ])
      context.setLineDash([])

      context.strokeStyle = color('--data-1')
      context.lineWidth = 1.6
      context.beginPath()
      let isBroken = true
      for (const [frame, value] of values.entries()) {
        if (Number.isFinite(value)) context[isBroken ? 'moveTo' : 'lineTo'](x(frame), y(value))
        isBroken = !Number.isFinite(value)
      }
      context.stroke()
      if (atual <= last) {
        line('--data-2', [
          [x(atual), TOP],
          [x(atual), bottom],
        ])
        if (Number.isFinite(values[atual])) {
          context.fillStyle = color('--data-2')
          context.beginPath()
          context.arc(x(atual), y(values[atual]!), 3.2, 0, 2 * Math.PI)
          context.fill()
        }
      }

      context.fillStyle = color('--dim')
      write(sci(maximo + margin), LEFT - 6, TOP + 8, 'right')
      write(sci(minimo - margin), LEFT - 6, bottom, 'right')
      write(t('nifti.serie.media'), right, y(media) - 4, 'right')
      const below = height - 8
      write(tr ? '0 s' : t('nifti.serie.volume_n', { n: 1 }), LEFT, below, 'left')
      write(
        tr ? `${number(last * tr, 1)} s` : t('nifti.serie.volume_n', { n: values.length }),
        right,
        below,
        'right',
      )
      const axis = tr ? t('nifti.serie.eixo_tempo', { tr: sci(tr) }) : t('nifti.serie.eixo_indice')
      write(axis, (LEFT + right) / 2, below, 'center')
    },
    [serie, tr, atual, t],
  )
  return (
    <canvas
      className="course"
      ref={canvas}
      role="img"
      aria-label={t('nifti.serie.grafico_aria')}
      title={t('nifti.serie.grafico_dica')}
      onMouseDown={(event) => {
        event.preventDefault()
        const { left, width } = event.currentTarget.getBoundingClientRect()
        const along = (event.clientX - left - LEFT) / (width - LEFT - RIGHT)
        if (last >= 0) onEscolher(Math.round(Math.max(0, Math.min(1, along)) * last))
      }}
    />
  )
}
