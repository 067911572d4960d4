import { type CSSProperties, type KeyboardEvent, memo, useCallback, useState } from 'react'
import { Scroll, useI18n } from '../../shell'
import type { Json } from './text'
import { describeValue, type TreeRow, toggleRow, treeRows } from './tree'
import { useRowsInView } from './useRowsInView'

/** As the style has it. */
const ROW_PX = 22

interface JsonTreeProps {
  name: string
  value: Json
  openDepth: number
}

export function JsonTree({ name, value, openDepth }: JsonTreeProps) {
  const [rows, setRows] = useState(() => treeRows(name, value, openDepth))
  const { ref, start, end } = useRowsInView(rows.length, ROW_PX)
  const toggle = useCallback(
    (index: number) => setRows((latest) => toggleRow(latest, index, openDepth)),
    [openDepth],
  )
  return (
    <Scroll className="json-tree" ref={ref}>
      <div style={{ height: rows.length * ROW_PX, paddingTop: start * ROW_PX }}>
        {rows.slice(start, end).map((row, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place only
          <JsonNode key={start + i} index={start + i} row={row} onToggle={toggle} />
        ))}
      </div>
    </Scroll>
  )
}

interface JsonNodeProps {
  index: number
  row: TreeRow
  onToggle(index: number): void
}

const JsonNode = memo(function JsonNode({ index, row, onToggle }: JsonNodeProps) {
  const { t, tn } = useI18n()
  const { label, depth, value, open, hidden } = row
  const style = { '--depth': depth } as CSSProperties
  if (value === undefined)
    return (
      <div className="node faint" style={style}>
        {t('texto.arvore.mais', { n: hidden })}
      </div>
    )
  if (value === null || typeof value !== 'object') {
    const described = describeValue(value)
    return (
      <div className="node" style={style}>
        {label}:{' '}
        <span className={described.style} title={described.title}>
          {described.text}
        </span>
      </div>
    )
  }
  const press = (event: KeyboardEvent) => {
    if (event.key !== (open ? 'ArrowLeft' : 'ArrowRight')) return
    event.preventDefault()
    onToggle(index)
  }
  const count = Object.keys(value).length
  return (
    <button
      type="button"
      className="node"
      style={style}
      title={t(open ? 'texto.arvore.recolher' : 'texto.arvore.expandir', { no: label })}
      aria-expanded={open}
      onClick={() => onToggle(index)}
      onKeyDown={press}
    >
      <b>{label}</b>
      <span className="faint">
        {Array.isArray(value)
          ? `[ ${tn('texto.arvore.itens', count)} ]`
          : `{ ${tn('texto.arvore.chaves', count)} }`}
      </span>
    </button>
  )
})
