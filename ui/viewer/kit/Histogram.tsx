import { type PointerEvent, useRef } from 'react'
import { useI18n } from '../../shell'
import { useCanvas } from './useCanvas'

interface HistogramProps {
  /** Of each bar. */
  counts: readonly number[]
  /** The values at its two ends. */
  first: number
  last: number
  limits: { low: number; high: number }
  onLimits(low: number, high: number): void
  /** Accessible name. Without one it is hidden from those who can't drag, whom fields beside it must serve. */
  label?: string
  title?: string
  /** A press takes the nearer limit there; else it moves only when it is dragged. */
  jumps?: boolean
}

/** How often each value occurs, with two limits to drag. */
export function Histogram({
  counts,
  first,
  last,
  limits: { low, high },
  onLimits,
  label,
  title,
  jumps,
}: HistogramProps) {
  const { t } = useI18n()
  const dragged = useRef<'low' | 'high' | null>(null)
  const span = last - first
  const hasRange = span > 0 && Number.isFinite(span)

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
    [counts, first, last, low, high, t],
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
      role={label && 'img'}
      aria-label={label}
      aria-hidden={!label}
      title={title}
      style={{ cursor: hasRange ? 'ew-resize' : undefined }}
      onPointerDown={(event) => {
        if (!hasRange || event.button !== 0) return
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        const value = valueAt(event)
        dragged.current = Math.abs(value - low) <= Math.abs(value - high) ? 'low' : 'high'
        if (!jumps) return
        if (dragged.current === 'low') onLimits(Math.min(value, high), high)
        else onLimits(low, Math.max(value, low))
      }}
      onPointerMove={(event) => {
        if (dragged.current === 'low') onLimits(Math.min(valueAt(event), high - least), high)
        else if (dragged.current === 'high') onLimits(low, Math.max(valueAt(event), low + least))
      }}
      onLostPointerCapture={() => {
        dragged.current = null
      }}
    />
  )
}
