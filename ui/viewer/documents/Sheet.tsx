import { memo, useLayoutEffect, useMemo } from 'react'
import type { TableData } from '../../../shared/workspace'
import { classes, Icon, longestTexts, Scroll, useI18n } from '../../shell'
import { type Row as Cells, formatCell, type Sort } from './table'
import { useRowsInView } from './useRowsInView'

/** As the style has it: only then do the rows out of view take their right place. */
const ROW_PX = 26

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
  const { ref, start, end, toTop } = useRowsInView(shown.length, ROW_PX)
  // Other rows are read from the first one on.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever they are others
  useLayoutEffect(() => {
    toTop()
  }, [shown, toTop])
  // Rows come and go while scrolling, and must not move the columns.
  const longest = useMemo(() => longestTexts(columns, rows), [columns, rows])
  const heads = useMemo(
    () =>
      columns.map((name, column) => ({
        // Two columns may share a name.
        key: `${column} ${name}`,
        name,
        width: `max(${Math.min(44, name.length)}ch + 56px, ${longest[column]}ch + 20px)`,
        kind: classes(numeric[column] && 'number', column === selectedCol && 'chosen') || undefined,
        longest: longest[column]!,
      })),
    [columns, longest, numeric, selectedCol],
  )

  return (
    <Scroll className="table sheet" ref={ref}>
      <table aria-rowcount={shown.length + 1}>
        <thead>
          <tr>
            <th className="row" title={t('tabela.cabecalho.numero_linha')}>
              #
            </th>
            {heads.map(({ key, name, width, kind }, column) => {
              const direction = sort?.column === column && (sort.descending ? 'descending' : 'ascending')
              const chosen = column === selectedCol
              const coluna = numeric[column] ? `${name} ${t('tabela.cabecalho.numerica')}` : name
              return (
                <th key={key} className={kind} style={{ width }} aria-sort={direction || 'none'}>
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
          </tr>
        </thead>
        <Gap rows={start} />
        <tbody>
          {shown.slice(start, end).map((index, i) => (
            // By their places, not by what they show: after another filter the cells stay, and only their texts change.
            // biome-ignore lint/suspicious/noArrayIndexKey: for that reason
            <Row key={start + i} place={start + i} index={index} cells={rows[index]!} heads={heads} />
          ))}
        </tbody>
        <Gap rows={shown.length - end} />
      </table>
    </Scroll>
  )
}

interface Head {
  key: string
  name: string
  width: string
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
}

const Row = memo(function Row({ place, index, cells, heads }: RowProps) {
  const { t } = useI18n()
  return (
    <tr aria-rowindex={place + 2}>
      <td className="row" title={t('tabela.celula.linha_titulo', { n: index + 1 })}>
        {index + 1}
      </td>
      {heads.map(({ key, kind, longest }, column) => {
        const cell = cells[column] ?? null
        const text = formatCell(cell, t)
        // A hint says what the cell doesn't: the number as it is in the file, or the end of a long text.
        const hint = text === String(cell) && text.length <= MAX_WHOLE_TEXT ? undefined : String(cell)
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
