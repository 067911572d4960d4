import type { PointerEvent } from 'react'
import { useRef } from 'react'
import type { NiftiStats } from '../../../shared/imaging'
import { useI18n } from '../../shell'
import { useCanvas } from '../kit'
import type { Range } from './window'

interface HistogramProps {
  /** `bins` are the middles of the bars. */
  histogram: NiftiStats['histogram']
  window: Range
  onWindow(low: number, high: number): void
}

/** How often each value occurs, with the display window's two limits to drag. */
export function Histogram({ histogram: { bins, counts }, window: { low, high }, onWindow }: HistogramProps) {
  const { t } = useI18n()
  const dragged = useRef<'low' | 'high' | null>(null)
  const first = bins[0]!
  const span = bins.at(-1)! - first
  const hasRange = bins.length > 1 && span > 0 && Number.isFinite(span)

  const canvas = useCanvas(
    (context, width, height) => {
      const color = (token: string) => getComputedStyle(context.canvas).getPropertyValue(token)
      if (!hasRange) {
        context.fillStyle = color('--faint')
        context.font = `11px ${color('--font')}`
        context.textAlign = 'center'
        context.fillText(t('nifti.histograma.vazio'), width / 2, height / 2)
        return
      }
      const x = (value: number) => Math.max(0, Math.min(width, ((value - first) / span) * width))
      context.fillStyle = color('--plot-grid')
      context.fillRect(x(low), 0, x(high) - x(low), height)
      context.fillStyle = color('--faint')
      const peak = Math.max(1, ...counts)
      const bar = width / counts.length
      // By their square root, or the air around the head would leave nothing of it.
      for (const [i, count] of counts.entries()) {
        const size = Math.sqrt(count / peak) * (height - 3)
        context.fillRect(i * bar, height - size, Math.max(1, bar - 0.5), size)
      }
      for (const [limit, token] of [
        [low, '--limit-low'],
        [high, '--limit-high'],
      ] as const) {
        context.fillStyle = color(token)
        context.fillRect(Math.max(0, Math.min(width - 2, x(limit) - 1)), 0, 2, height)
      }
    },
    [bins, counts, low, high, t],
  )

  const valueAt = (event: PointerEvent) => {
    const box = event.currentTarget.getBoundingClientRect()
    return first + Math.max(0, Math.min(1, (event.clientX - box.left) / box.width)) * span
  }
  const least = span / 512
  return (
    <canvas
      className="histogram"
      ref={canvas}
      role="img"
      aria-label={t('nifti.histograma.aria')}
      title={t('nifti.histograma.dica')}
      style={{ cursor: hasRange ? 'ew-resize' : undefined }}
      onPointerDown={(event) => {
        if (!hasRange || event.button !== 0) return
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        const value = valueAt(event)
        dragged.current = Math.abs(value - low) <= Math.abs(value - high) ? 'low' : 'high'
        if (dragged.current === 'low') onWindow(Math.min(value, high), high)
        else onWindow(low, Math.max(value, low))
      }}
      onPointerMove={(event) => {
        if (dragged.current === 'low') onWindow(Math.min(valueAt(event), high - least), high)
        else if (dragged.current === 'high') onWindow(low, Math.max(valueAt(event), low + least))
      }}
      onLostPointerCapture={() => {
        dragged.current = null
      }}
    />
  )
}
