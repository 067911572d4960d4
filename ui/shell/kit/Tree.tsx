import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useLayoutEffect,
  useRef,
} from 'react'
import { flushSync } from 'react-dom'
import { useNear } from './near'

/** As in the style. */
const ROW_HEIGHT = 26
const ITEM = '[role="treeitem"]'
/** Items that are not drawn yet. */
const UNDRAWN = '.block:empty'

export interface TreeProps {
  /** Accessible name. */
  label: string
  className?: string
  multiselectable?: boolean
  /** What stands below the items, or in place of them. */
  note?: ReactNode
  /** Its `TreeItem`s. */
  children?: ReactNode
}

/**
 * A tree is one stop for Tab. In it the arrow keys go from item to item, open and close them; Space does what a click
 * does, Enter opens, Ctrl+Enter presses the button of the row.
 */
export function Tree({ label, className, multiselectable, note, children }: TreeProps) {
  const area = useRef<HTMLDivElement>(null)
  const hasFocus = useRef(false)

  useLayoutEffect(() => {
    if (area.current?.querySelector(`${ITEM}[tabindex="0"]`)) return
    const first = area.current?.querySelector<HTMLElement>(ITEM)
    if (!first) return
    first.tabIndex = 0
    // What had the focus is no longer there, as after going into a folder.
    if (hasFocus.current && document.activeElement === document.body) first.focus()
  })

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears of the items in it
    <div
      ref={area}
      className={className}
      onKeyDown={moveThroughItems}
      onFocus={({ target }) => {
        hasFocus.current = true
        if (!target.matches(ITEM)) return
        for (const item of area.current!.querySelectorAll<HTMLElement>(`${ITEM}[tabindex="0"]`))
          item.tabIndex = -1
        target.tabIndex = 0
      }}
      // Not called for an item that is taken away.
      onBlur={() => {
        hasFocus.current = false
      }}
    >
      {children && (
        <div className="tree" role="tree" aria-label={label} aria-multiselectable={multiselectable}>
          {children}
        </div>
      )}
      {note}
    </div>
  )
}

export interface TreeItemProps {
  title?: string
  /** Absent when there is nothing to open. */
  open?: boolean
  /** Absent when it cannot be selected. */
  selected?: boolean
  /** What stands in its row: a `caret` where items open, an icon, a `name`, buttons that Tab passes over. */
  row: ReactNode
  onClick?: (event: MouseEvent) => void
  onDoubleClick?: () => void
  /** A `TreeGroup` */
  children?: ReactNode
}

export function TreeItem({ title, open, selected, row, onClick, onDoubleClick, children }: TreeItemProps) {
  return (
    <div role="treeitem" aria-expanded={open} aria-selected={selected} tabIndex={-1}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the tree hears the keys */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it belongs to the item */}
      <div
        className="row"
        title={title}
        onClick={(event) => isOnButton(event) || onClick?.(event)}
        onDoubleClick={(event) => isOnButton(event) || onDoubleClick?.()}
      >
        {row}
      </div>
      {children}
    </div>
  )
}

/** @param level How deep its items lie; those of the tree itself have level 0. */
export function TreeGroup({ level, children }: { level: number; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of tree items
    <div role="group" style={{ '--level': level } as CSSProperties}>
      {children}
    </div>
  )
}

export interface TreeBlockProps {
  /** How many rows its items take, with those below them. */
  rows: number
  /** Whether it is likely to be in sight from the start. */
  first: boolean
  children: () => ReactNode
}

/** Some of many items, drawn when they are about to come into sight. */
export function TreeBlock({ rows, first, children }: TreeBlockProps) {
  const place = useRef<HTMLDivElement>(null)
  const [drawn, setDrawn] = useNear(place, '.scroll', first)
  return drawn ? (
    <div role="presentation" className="block">
      {children()}
    </div>
  ) : (
    // biome-ignore lint/a11y/noStaticElementInteractions: clicked for the keyboard, when that comes before the scrolling does
    <div
      ref={place}
      role="presentation"
      className="block"
      style={{ height: rows * ROW_HEIGHT }}
      onClick={() => flushSync(() => setDrawn(true))}
    />
  )
}

function isOnButton({ target }: MouseEvent): boolean {
  return (target as Element).closest('button') !== null
}

function moveThroughItems(event: KeyboardEvent<HTMLElement>) {
  const item = event.target as HTMLElement
  if (!item.matches(ITEM) || event.altKey) return
  const area = event.currentTarget
  const row = item.querySelector<HTMLElement>('.row')!
  const { shiftKey, ctrlKey, metaKey } = event
  const keys: Record<string, () => void> = {
    ArrowDown: () => focusItem(area, (items) => items[items.indexOf(item) + 1]),
    ArrowUp: () => focusItem(area, (items) => items[items.indexOf(item) - 1]),
    ArrowRight: () =>
      item.ariaExpanded === 'false' ? row.click() : item.querySelector<HTMLElement>(ITEM)?.focus(),
    ArrowLeft: () =>
      item.ariaExpanded === 'true' ? row.click() : item.parentElement!.closest<HTMLElement>(ITEM)?.focus(),
    Home: () => focusItem(area, (items) => items[0]),
    End: () => focusItem(area, (items) => items.at(-1)),
    ' ': () => row.dispatchEvent(new MouseEvent('click', { bubbles: true, shiftKey, ctrlKey, metaKey })),
    Enter() {
      if (ctrlKey || metaKey) row.querySelector('button')?.click()
      else if (item.ariaExpanded) row.click()
      else row.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
    },
  }
  const act = keys[event.key]
  if (!act) return
  event.preventDefault()
  act()
}

/** @param choose Is asked again when it chose items that had to be drawn first. */
function focusItem(area: HTMLElement, choose: (items: HTMLElement[]) => HTMLElement | undefined) {
  const chosen = choose([...area.querySelectorAll<HTMLElement>(`${ITEM}, ${UNDRAWN}`)])
  if (!chosen?.matches(UNDRAWN)) return chosen?.focus()
  chosen.click()
  focusItem(area, choose)
}
