import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { classes, IconButton, useI18n } from '../../../shell'
import { type Annotation, length } from '../../kit'
import { useView } from '../../planes/view'
import { irParaMarcacao, remove, useAnnotations } from './state'

/** As the style sheet has it. */
const ROW_HEIGHT = 28
/** Rows are drawn by so many, with as many before and behind those in sight. */
const BLOCK = 40

/** There may be thousands, so only those around the place in sight are drawn. */
export function List({ annotations }: { annotations: Annotation[] }) {
  const active = useAnnotations((state) => state.activeAnnotation)
  const [top, setTop] = useState(0)
  const area = useRef<HTMLDivElement>(null)
  const count = useRef(annotations.length)
  useLayoutEffect(() => {
    // A new one comes into sight with its measurement.
    if (annotations.length === count.current + 1) area.current!.scrollTop = area.current!.scrollHeight
    count.current = annotations.length
  }, [annotations])
  const first = Math.max(0, Math.floor(Math.min(top, annotations.length - 1) / BLOCK) - 1) * BLOCK
  const drawn = annotations.slice(first, first + 3 * BLOCK)
  // One row is reached by Tab, the others from there by the arrow keys.
  const reachable = drawn.find(({ id }) => id === active) ?? drawn[top - first] ?? drawn[0]
  return (
    <div
      ref={area}
      className="annotations"
      onScroll={({ currentTarget }) => setTop(Math.floor(currentTarget.scrollTop / ROW_HEIGHT))}
    >
      <ul
        style={{ height: annotations.length * ROW_HEIGHT, paddingTop: first * ROW_HEIGHT }}
        onKeyDown={moveThroughRows}
      >
        {drawn.map((annotation) => (
          <Row
            key={annotation.id}
            annotation={annotation}
            active={annotation.id === active}
            tabIndex={annotation === reachable ? 0 : -1}
          />
        ))}
      </ul>
    </div>
  )
}

interface RowProps {
  annotation: Annotation
  active: boolean
  tabIndex: number
}

function Row({ annotation, active, tabIndex }: RowProps) {
  const view = useView()
  const { t } = useI18n()
  const { id, cor, nome, medida } = annotation
  return (
    <li className={classes(active && 'active')}>
      <i style={{ background: cor }} />
      <button
        type="button"
        className="link cut"
        title={t('nifti.marcacoes.ir')}
        tabIndex={tabIndex}
        onClick={() => irParaMarcacao(view, annotation)}
      >
        {nome}
      </button>
      <span>{medida ? `${length(medida.valor, 2)} ${medida.unidade}` : '—'}</span>
      <IconButton
        size="sm"
        title={t('nifti.marcacoes.remover')}
        tabIndex={tabIndex}
        onClick={({ currentTarget }) => {
          // The focus would go with the row.
          const next = buttonBeside(currentTarget, 1) ?? buttonBeside(currentTarget, -1)
          next?.focus()
          remove(view, id)
        }}
      >
        ✕
      </IconButton>
    </li>
  )
}

function moveThroughRows(event: KeyboardEvent) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  event.preventDefault()
  buttonBeside(event.target as HTMLElement, step)?.focus()
}

/** The same button of the next row or the one before. */
function buttonBeside(button: HTMLElement, step: number): HTMLElement | undefined {
  const row = button.closest('li')
  const other = step > 0 ? row?.nextElementSibling : row?.previousElementSibling
  return other?.querySelectorAll('button')[button.matches('.link') ? 0 : 1]
}
