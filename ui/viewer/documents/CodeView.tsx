import { type CSSProperties, memo, useLayoutEffect, useMemo, useRef } from 'react'
import { Button, classes, number, Scroll, useI18n } from '../../shell'
import type { Match } from './text'

/** Lines added at each step. */
export const LINE_PAGE = 2000

interface CodeViewProps {
  lines: string[]
  /** How many of them are drawn. */
  visible: number
  onShow(lines: number): void
  wrap: boolean
  matches: Match[]
  current: number
}

export function CodeView({ lines, visible, onShow, wrap, matches, current }: CodeViewProps) {
  const { t } = useI18n()
  const area = useRef<HTMLDivElement>(null)
  const byLine = useMemo(() => groupByLine(matches), [matches])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the mark that these place
  useLayoutEffect(() => {
    area.current?.querySelector('mark.current')?.scrollIntoView({ block: 'center' })
  }, [matches, current, visible])

  const shown = lines.slice(0, visible)
  const digits = { '--digits': String(lines.length).length } as CSSProperties
  return (
    <>
      <Scroll className={classes('code-view', wrap && 'wrap')} style={digits}>
        <div ref={area}>
          {shown.map((line, index) => {
            const own = byLine.get(index)
            const now = matches[current]
            return (
              <LineContent
                // biome-ignore lint/suspicious/noArrayIndexKey: a line is its number
                key={index}
                number={index + 1}
                line={line}
                matches={own}
                current={now?.line === index ? now : undefined}
              />
            )
          })}
        </div>
      </Scroll>
      {lines.length > visible && (
        <div className="tools">
          <div>
            <span className="fact">
              {t('texto.paginacao.exibindo', { n: number(visible), total: number(lines.length) })}
            </span>
            <Button size="sm" onClick={() => onShow(Math.min(lines.length, visible + LINE_PAGE))}>
              {t('texto.paginacao.mais', { n: number(LINE_PAGE) })}
            </Button>
            <Button size="sm" variant="subtle" onClick={() => onShow(lines.length)}>
              {t('texto.paginacao.todas')}
            </Button>
          </div>
        </div>
      )}
    </>
  )
}

function groupByLine(matches: Match[]): Map<number, Match[]> {
  const lines = new Map<number, Match[]>()
  for (const match of matches) {
    const line = lines.get(match.line)
    if (line) line.push(match)
    else lines.set(match.line, [match])
  }
  return lines
}

interface LineContentProps {
  number: number
  line: string
  matches: Match[] | undefined
  /** When it stands in this line. */
  current: Match | undefined
}

const LineContent = memo(function LineContent({ number, line, matches, current }: LineContentProps) {
  const pieces = []
  let at = 0
  for (const match of matches ?? []) {
    pieces.push(
      line.slice(at, match.start),
      <mark key={match.start} className={match === current ? 'current' : undefined}>
        {line.slice(match.start, match.end)}
      </mark>,
    )
    at = match.end
  }
  return (
    <div data-line={number}>
      {pieces}
      {line.slice(at) || (at === 0 && ' ')}
    </div>
  )
})
