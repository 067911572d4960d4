import { memo, useCallback, useLayoutEffect, useMemo } from 'react'
import type { TableData } from '../../../shared/workspace'
import { classes, Icon, longestTexts, Scroll, shortened, useI18n } from '../../shell'
import { type Row as Cells, formatCell, type Sort } from './table'
import { lengthOf, useColumnsInView, type Width } from './useColumnsInView'
import { useRowsInView } from './useRowsInView'

/** As the style has it: only then do the rows out of view take their right place. */
const ROW_PX = 26
const ROW_NUMBER: Width = { digits: 5, pixels: 16 }
/** About as wide as the signs beside a column's name. */
const SIGNS_DIGITS = 5

/** Texts up to this many characters are surely not cut. */
const MAX_WHOLE_TEXT = 12

interface SheetProps {
  data: TableData
  numeric: boolean[]
  /** The rows of this page, by their positions in the file. */
  shown: number[]
  sort: Sort | null
  selectedCol: number | null
  onSort(column: number): void
  onSelect(column: number): void
}

/** One page of a table. */
export function Sheet({ data, numeric, shown, sort, selectedCol, onSort, onSelect }: SheetProps) {
  const { t } = useI18n()
  const { columns, rows } = data
  const { ref: rowsRef, start, end, toTop } = useRowsInView(shown.length, ROW_PX)
  // Other rows are read from the first one on.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever they are others
  useLayoutEffect(() => {
    toTop()
  }, [shown, toTop])
  // Rows come and go while scrolling, and must not move the columns.
  const longest = useMemo(() => longestTexts(columns, rows), [columns, rows])
  const widths = useMemo(
    () => columns.map((name, column) => widthOf(name, longest[column]!)),
    [columns, longest],
  )
  const { ref: columnsRef, ...inView } = useColumnsInView(widths, ROW_NUMBER)
  const ref = useCallback(
    (area: HTMLElement | null) => {
      const ends = [rowsRef(area), columnsRef(area)]
      return () => {
        for (const end of ends) end?.()
      }
    },
    [rowsRef, columnsRef],
  )
  const { before, after } = inView
  const heads = useMemo(
    () =>
      columns.slice(inView.start, inView.end).map((name, i): Head => {
        const column = inView.start + i
        return {
          // Two columns may share a name.
          key: `${column} ${name}`,
          column,
          name,
          kind: classes(numeric[column] && 'number', column === selectedCol && 'chosen') || undefined,
          longest: longest[column]!,
        }
      }),
    [columns, inView.start, inView.end, longest, numeric, selectedCol],
  )

  return (
    <Scroll className="table sheet" ref={ref}>
      <table aria-rowcount={shown.length + 1} aria-colcount={columns.length + 1}>
        <thead>
          <tr>
            <th className="row" title={t('tabela.cabecalho.numero_linha')}>
              #
            </th>
            {before && <td aria-hidden="true" style={{ width: before }} />}
            {heads.map(({ key, column, name, kind }) => {
              const direction = sort?.column === column && (sort.descending ? 'descending' : 'ascending')
              const chosen = column === selectedCol
              const coluna = numeric[column] ? `${name} ${t('tabela.cabecalho.numerica')}` : name
              return (
                <th
                  key={key}
                  className={kind}
                  style={{ width: lengthOf(widths[column]!) }}
                  aria-colindex={column + 2}
                  aria-sort={direction || 'none'}
                >
                  <div>
                    <button
                      type="button"
                      title={t('tabela.cabecalho.ordenar_titulo', { coluna })}
                      onClick={() => onSort(column)}
                    >
                      <span className="cut">{name}</span>
                      <Icon>{!direction ? '↕' : sort!.descending ? '▼' : '▲'}</Icon>
                    </button>
                    <button
                      type="button"
                      className="pin"
                      title={t(`tabela.coluna.${chosen ? 'remover' : 'selecionar'}_titulo`)}
                      aria-label={t(`tabela.coluna.${chosen ? 'remover' : 'selecionar'}_aria`, {
                        coluna: name,
                      })}
                      aria-pressed={chosen}
                      onClick={() => onSelect(column)}
                    >
                      <Icon>{chosen ? '📌' : 'ⓘ'}</Icon>
                    </button>
                  </div>
                </th>
              )
            })}
            {after && <td aria-hidden="true" style={{ width: after }} />}
          </tr>
        </thead>
        <Gap rows={start} />
        <tbody>
          {shown.slice(start, end).map((index, i) => (
            <Row
              // By their places, not by what they show: after another filter the cells stay, and only their texts change.
              // biome-ignore lint/suspicious/noArrayIndexKey: for that reason
              key={start + i}
              place={start + i}
              index={index}
              cells={rows[index]!}
              heads={heads}
              isCut={before !== null}
            />
          ))}
        </tbody>
        <Gap rows={shown.length - end} />
      </table>
    </Scroll>
  )
}

/** As wide as its name with the signs beside it, or its longest text. */
function widthOf(name: string, longest: number): Width {
  const digits = Math.min(44, name.length)
  return digits + SIGNS_DIGITS > longest ? { digits, pixels: 56 } : { digits: longest, pixels: 20 }
}

interface Head {
  key: string
  column: number
  name: string
  /** The class of its cells. */
  kind: string | undefined
  /** For how many characters there is surely room. */
  longest: number
}

interface RowProps {
  /** On this page. */
  place: number
  /** In the file. */
  index: number
  cells: Cells
  heads: Head[]
  /** There are columns before them. */
  isCut: boolean
}

const Row = memo(function Row({ place, index, cells, heads, isCut }: RowProps) {
  const { t } = useI18n()
  return (
    <tr aria-rowindex={place + 2}>
      <td className="row" title={t('tabela.celula.linha_titulo', { n: index + 1 })}>
        {index + 1}
      </td>
      {isCut && <td aria-hidden="true" />}
      {heads.map(({ key, column, kind, longest }) => {
        const cell = cells[column] ?? null
        const text = shortened(formatCell(cell, t))
        // A hint says what the cell doesn't: the number as it is in the file, or the end of a long text.
        const hint =
          text === String(cell) && text.length <= MAX_WHOLE_TEXT ? undefined : shortened(String(cell))
        const exception = cell === null ? 'none' : text.length > longest && 'long'
        return (
          <td
            key={key}
            className={exception ? classes(kind, exception) : kind}
            title={cell === null ? t('tabela.celula.ausente_titulo') : hint}
          >
            {text}
          </td>
        )
      })}
    </tr>
  )
})

function Gap({ rows }: { rows: number }) {
  if (rows <= 0) return null
  return (
    <tbody aria-hidden="true">
      <tr style={{ height: rows * ROW_PX }} />
    </tbody>
  )
}
