import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { Scroll } from '../shell'
import { ConsolePainter } from './consolePainter'
import type { ConsoleLine } from './events'
import './runs.css'

/** How many lines of a run are kept on the screen, the newest ones. */
export const MAX_LINHAS_CONSOLE = 2000
/** Within this distance of the end, in pixels, the reader follows the newest line. */
const END_TOLERANCE = 24
const LONGEST_WAIT_MS = 150

export interface ConsoleLogProps {
  /** Grows at its end and may lose old lines at its start; a line that stays keeps its identity. */
  lines: ConsoleLine[]
  maxLines?: number
  /** Whether the newest line stays in sight. */
  following: boolean
  /** The reader scrolled away from the end, or came back to it. */
  onFollow(following: boolean): void
  label: string
}

/** What is being printed, be it by the thousand lines: they go straight to the page, past React. */
export function ConsoleLog({
  lines,
  maxLines = MAX_LINHAS_CONSOLE,
  following,
  onFollow,
  label,
}: ConsoleLogProps) {
  const region = useRef<HTMLDivElement>(null)
  const painter = useRef<ConsolePainter>(null)
  const waiting = useRef(0)
  /** Where we left it. Only a reader scrolls up from there. */
  const top = useRef(0)

  const toEnd = () => {
    if (!following) return
    const element = region.current!
    element.scrollTop = element.scrollHeight
    top.current = element.scrollTop
  }
  const scrolled = () => {
    const element = region.current!
    const { scrollHeight, scrollTop, clientHeight } = element
    const atEnd = scrollHeight - scrollTop - clientHeight < END_TOLERANCE
    if (atEnd) onFollow(true)
    else if (scrollTop < top.current) onFollow(false)
    // Blocks that came into sight were taller than assumed, which moved the end away.
    else toEnd()
    top.current = element.scrollTop
  }
  const follow = useEffectEvent(toEnd)
  const paint = useEffectEvent(() => {
    waiting.current = 0
    if (painter.current!.paint(lines, !following)) toEnd()
  })

  useLayoutEffect(() => {
    painter.current = new ConsolePainter(region.current!, maxLines)
    paint()
    return () => {
      cancelIdleCallback(waiting.current)
      waiting.current = 0
    }
  }, [maxLines])
  useLayoutEffect(() => {
    // While lines flood in, clicks and keys come first; nobody reads that fast anyway.
    waiting.current ||= requestIdleCallback(() => paint(), { timeout: LONGEST_WAIT_MS })
  })
  useLayoutEffect(() => {
    if (!following) return
    paint()
    follow()
  }, [following])

  return (
    <Scroll
      className={following ? 'log' : 'log held'}
      role="log"
      aria-label={label}
      ref={region}
      onScroll={scrolled}
    />
  )
}
