import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  useMemo,
  useRef,
} from 'react'
import { cellNumber, shortened } from '../format'
import { useI18n } from '../i18n'
import { classes } from './Button'
import { useNear } from './near'

export type Cell = string | number | boolean | null | undefined

export interface DataTableProps {
  columns: string[]
  /** Rows that keep their identity are not drawn again. */
  rows: Cell[][]
  /** Pixels; the table scrolls inside. */
  maxHeight?: number
  /** It is a pane of its own and scrolls in it. */
  flush?: boolean
  /** The columns' widths, as of a grid. Without them they follow from what the rows say, and change with it. */
  widths?: string
  /** How each column writes its numbers. */
  writers?: ((value: number) => string)[]
  onRowClick?: (index: number) => void
  selectedRow?: number | null
  /** Rows that no longer count, such as those of people who left the study, are dimmed. */
  isOut?: (index: number) => boolean
}

/** With more rows or cells the browser skips rows out of sight, and column widths come from a sample of the texts. */
const LONG = 200
const MANY_CELLS = 3000
/** Rows that are laid out together, as long as they don't hold too many cells. */
const BLOCK = 50
const BLOCK_CELLS = 2000
/**
 * With more cells, rows are only made when they come near: all at once they would stop the page for seconds. So are
 * those of a pane, whose rows may change at every key that is pressed.
 */
const MADE_CELLS = 20_000
/** A longer text is more than a name: where there is room for it, it may wrap. */
const SENTENCE = 40

export function DataTable({
  columns,
  rows,
  maxHeight,
  flush,
  widths,
  writers,
  onRowClick,
  selectedRow,
  isOut,
}: DataTableProps) {
  const { local, t } = useI18n()
  const none = t('tabela.sem_valor')
  const long = Boolean(widths) || rows.length > LONG || rows.length * columns.length > MANY_CELLS
  const style = useMemo(() => {
    if (widths) return { '--columns': widths } as CSSProperties
    return long ? widthsOf(columns, rows, none) : undefined
  }, [widths, long, columns, rows, none])
  const heads = useMemo(
    () =>
      columns.map((name, c): Column => {
        const first = rows.find((row) => row[c] !== null && row[c] !== undefined)
        const write = writers?.[c] ?? ((value: number) => cellNumber(value, local))
        return { key: `${c} ${name}`, name, numeric: typeof first?.[c] === 'number', write }
      }),
    [columns, rows, writers, local],
  )

  const row = (index: number) => (
    <Row
      key={index}
      index={index}
      cells={rows[index]!}
      columns={heads}
      none={none}
      selected={index === selectedRow}
      out={isOut?.(index) ?? false}
      reachable={onRowClick && index === (selectedRow ?? 0)}
    />
  )
  const blocks = []
  const areMadeWhenNear = (flush && long) || rows.length * columns.length > MADE_CELLS
  const size = Math.min(BLOCK, Math.ceil(BLOCK_CELLS / columns.length))
  for (let start = 0; start < rows.length; start += size) {
    const length = Math.min(size, rows.length - start)
    blocks.push(
      <RowBlock key={start} rows={length} first={!areMadeWhenNear || start === 0}>
        {() => Array.from({ length }, (_, i) => row(start + i))}
      </RowBlock>,
    )
  }

  return (
    <div
      className={classes('table', onRowClick && 'clickable', long && 'long', flush && 'flush')}
      style={{ maxHeight }}
      tabIndex={(maxHeight || flush) && !(onRowClick && rows.length > 0) ? 0 : undefined}
    >
      <table
        style={style}
        onClick={onRowClick && ((event) => withRow(event, onRowClick))}
        onKeyDown={onRowClick && moveThroughRows}
      >
        <thead>
          <tr>
            {heads.map(({ key, name, numeric }) => (
              <th key={key} className={numeric ? 'number' : undefined} title={name}>
                {name}
              </th>
            ))}
          </tr>
        </thead>
        {blocks}
      </table>
    </div>
  )
}

interface RowBlockProps {
  rows: number
  first: boolean
  children: () => ReactNode
}

function RowBlock({ rows, first, children }: RowBlockProps) {
  const place = useRef<HTMLTableSectionElement>(null)
  const [drawn] = useNear(place, '.table', first)
  const height = drawn ? undefined : 'calc(var(--rows) * 26px)'
  return (
    <tbody ref={place} style={{ '--rows': rows, height } as CSSProperties}>
      {drawn && children()}
    </tbody>
  )
}

interface Column {
  /** Two columns may share a name. */
  key: string
  name: string
  numeric: boolean
  write: (value: number) => string
}

interface RowProps {
  index: number
  cells: Cell[]
  columns: Column[]
  none: string
  selected: boolean
  out: boolean
  /** The one row that the Tab key reaches; the arrow keys go on from there. */
  reachable: boolean | undefined
}

const Row = memo(function Row({ index, cells, columns, none, selected, out, reachable }: RowProps) {
  return (
    <tr
      data-index={index}
      className={classes(selected && 'selected', out && 'out') || undefined}
      aria-selected={selected || undefined}
      tabIndex={reachable === undefined ? undefined : reachable ? 0 : -1}
    >
      {columns.map(({ key, numeric, write }, c) => {
        const cell = cells[c]
        if (cell === null || cell === undefined)
          return (
            <td key={key} className={numeric ? 'number none' : 'none'}>
              {none}
            </td>
          )
        const text = shortened(String(cell))
        const className =
          typeof cell === 'number' ? 'number' : text.length > SENTENCE ? 'sentence' : undefined
        return (
          <td key={key} className={className} title={text}>
            {typeof cell === 'number' ? write(cell) : text}
          </td>
        )
      })}
    </tr>
  )
})

function withRow(event: MouseEvent | KeyboardEvent, action: (index: number) => void) {
  const row = (event.target as Element).closest<HTMLElement>('tr[data-index]')
  if (row) action(Number(row.dataset.index))
}

function moveThroughRows(event: KeyboardEvent<HTMLTableElement>) {
  const row = event.target as HTMLElement
  if (!row.matches('tr')) return
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (step) {
    const next = Number(row.dataset.index) + step
    event.currentTarget.querySelector<HTMLElement>(`tr[data-index="${next}"]`)?.focus()
  } else if (event.key === 'Enter' || event.key === ' ') row.click()
  else return
  event.preventDefault()
}

/** Rows out of sight can't widen a column, so its width is worked out from what some of them say. */
function widthsOf(columns: string[], rows: Cell[][], none: string): CSSProperties {
  const characters = longestTexts(columns, rows, none).map(
    (longest, c) => Math.min(44, Math.max(longest, columns[c]!.length)) + 5,
  )
  const total = characters.reduce((sum, width) => sum + width, 0)
  return {
    '--columns': characters.map((width) => `minmax(${width}ch, ${width}fr)`).join(' '),
    minWidth: `${total}ch`,
  } as CSSProperties
}

/** How long the texts of each column are, as far as a sample of the rows tells; 44 characters at most. */
export function longestTexts(columns: string[], rows: Cell[][], none = ''): number[] {
  const step = Math.max(1, Math.floor(rows.length / 500))
  return columns.map((_, c) => {
    let longest = 0
    for (let r = 0; r < rows.length; r += step) {
      const cell = rows[r]![c] ?? none
      if (typeof cell !== 'number') longest = Math.max(longest, String(cell).length)
      else if (mostCharacters(cell) > longest) longest = Math.max(longest, cellNumber(cell).length)
    }
    return Math.min(44, longest)
  })
}

/** `cellNumber` makes no longer text of it, and takes ten times as long: seconds for 45,000 columns. */
function mostCharacters(value: number): number {
  const size = Math.abs(value)
  if ((size < 1e-5 && size > 0) || size >= 1e15) return 44
  const whole = String(Math.trunc(value)).length
  return Math.min(String(value).length, whole + 8) + Math.floor((whole - 1) / 3)
}
