import type { ComponentProps, ReactNode } from 'react'

interface SliderProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** In front of it. */
  label: string
  /** Accessible name, when the label doesn't say enough. */
  name?: string
  /** Beyond the range, the slider rests at its end. */
  value: number
  /** Behind it: what it is set to, to read or to type. */
  text: ReactNode
  onMove(value: number): void
}

export function Slider({ label, name = label, text, onMove, ...native }: SliderProps) {
  return (
    <div className="line">
      <span>{label}</span>
      <input
        className="slider"
        type="range"
        aria-label={name}
        {...native}
        onChange={({ target }) => onMove(target.valueAsNumber)}
      />
      <span>{text}</span>
    </div>
  )
}
