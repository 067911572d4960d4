import { type KeyboardEvent, useRef } from 'react'
import { useI18n } from '../shell'
import type { Appearance } from './props'

/** What stands in for the widget: the text and the keys that nobody wants to miss. */
export function PlainText({ value, onChange, readOnly, fontSize, tabSize, onRun }: Appearance) {
  const area = useRef<HTMLTextAreaElement>(null)
  const { t } = useI18n()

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
      aria-label={t('laboratorio.codigo.editor')}
      value={value}
      readOnly={readOnly}
      spellCheck={false}
      style={{ fontSize }}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={handleKey}
    />
  )
}
