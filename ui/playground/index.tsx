/*
 * Lays out the playground as three panels side by side, with a splitter between neighbours.
 * useColumns takes the container's ref and the limits below, and gives back the two outer widths
 * and the handlers that the splitters call.
 */
import { useRef } from 'react'
import { Splitter, useColumns } from '../shell'
import { AssistantDialogs } from './assistant/Dialogs'
import { Code } from './Code'
import { LoadDialog } from './LoadDialog'
import { Outcome } from './Outcome'
import './playground.css'
import { SessionPanel } from './SessionPanel'

const COLUMNS = {
  left: { first: 260, min: 240, max: 420 },
  right: { share: 0.3, min: 300, max: 780 },
  centreMin: 360,
}

/** Trying things out in a living R: the session and its objects, the code over its console, and what came of it. */
export function PlaygroundView() {
  const box = useRef<HTMLDivElement>(null)
  // With left at 260 and right at 360, the splitters bring the fixed tracks to 630 pixels; the
  // centre gets the rest.
  const { left, right, dragLeft, dragRight } = useColumns(box, COLUMNS)
  return (
    <div
      className="playground side-by-side"
      ref={box}
      style={{ gridTemplateColumns: `${left}px 5px minmax(0, 1fr) 5px ${right}px` }}
    >
      <section>
        <SessionPanel />
      </section>
      <Splitter direction="col" onResize={dragLeft} />
      <section className="console">
        <Code />
      </section>
      <Splitter direction="col" onResize={dragRight} />
      <section>
        <Outcome />
      </section>
      <LoadDialog />
      <AssistantDialogs />
    </div>
  )
}
