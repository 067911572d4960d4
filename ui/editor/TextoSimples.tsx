import { type KeyboardEvent, useRef } from 'react'
import type { Aparencia } from './props'

export const ROTULO = 'Editor de código R'

/** What stands in for the widget: the text and the keys that nobody wants to miss. */
export function TextoSimples({ value, onChange, readOnly, fontSize, tabSize, onRun }: Aparencia) {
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
      aria-label={ROTULO}
      value={value}
      readOnly={readOnly}
      spellCheck={false}
      style={{ fontSize }}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={handleKey}
    />
  )
}
