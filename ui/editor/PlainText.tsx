import { type KeyboardEvent, useRef } from 'react'
import type { Appearance } from './props'

export const LABEL = 'Editor de código R'

/** What stands in for the widget: the text and the keys that nobody wants to miss. */
export function PlainText({ value, onChange, readOnly, fontSize, tabSize, onRun }: Appearance) {
  const area = useRef<HTMLTextAreaElement>(null)

  function handleKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      onRun?.()
    } else if (event.key === 'Tab' && !event.shiftKey) {
      event.preventDefault()
      if (readOnly) return
      const { selectionStart, selectionEnd } = event.currentTarget
      const spaces = ' '.repeat(Math.max(1, tabSize))
      onChange(value.slice(0, selectionStart) + spaces + value.slice(selectionEnd))
      const cursor = selectionStart + spaces.length
      requestAnimationFrame(() => area.current?.setSelectionRange(cursor, cursor))
    }
  }

  return (
    <textarea
      ref={area}
      className="input"
      aria-label={LABEL}
      value={value}
      readOnly={readOnly}
      spellCheck={false}
      style={{ fontSize }}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={handleKey}
    />
  )
}
