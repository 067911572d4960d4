import { type CSSProperties, type ReactNode, useState } from 'react'
import { Scroll, Splitter } from '../../shell'
import './controls.css'

interface BenchProps {
  /** Above the controls. */
  title: string
  aside?: ReactNode
  /** Sections, one under the other. */
  controls: ReactNode
  /** Toolbars, pictures and what is read off them. */
  children: ReactNode
  /** Of the controls, in pixels: at first, and at least. */
  width?: number
  least?: number
}

/** As far as the person may drag the controls. */
const MAX_WIDTH = 560

/** A picture to work on, beside its controls. */
export function Bench({ title, aside, controls, children, width = 320, least = 260 }: BenchProps) {
  const [side, setSide] = useState(width)
  return (
    <div className="bench" style={{ '--side': `${side}px` } as CSSProperties}>
      <div className="work">{children}</div>
      <Splitter
        direction="col"
        onResize={(pixels) => setSide((now) => Math.max(least, Math.min(MAX_WIDTH, now - pixels)))}
      />
      <aside className="side">
        <div className="head">
          <h2>{title}</h2>
          {aside && <span className="faint small">{aside}</span>}
        </div>
        <Scroll className="controls">{controls}</Scroll>
      </aside>
    </div>
  )
}
