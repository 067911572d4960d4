import { useState } from 'react'
import type { PanelMark, ViewerProps } from '../panel'

/** For trying what becomes of unsaved work: what is written here is unsaved, but "keep" may go unasked. */
export function NotesPanel({ path, attachment, displayed, inUse, onMark }: ViewerProps) {
  const [text, setText] = useState('')
  const write = (next: string) => {
    setText(next)
    onMark(markOf(next, path))
  }
  return (
    <textarea
      aria-label={path}
      className="input"
      data-overlay={attachment?.overlay}
      data-displayed={displayed}
      data-in-use={inUse}
      value={text}
      onChange={(event) => write(event.target.value)}
    />
  )
}

function markOf(text: string, path: string): PanelMark {
  if (!text) return null
  return text === 'keep' ? 'keep' : { unsaved: () => `As notas em ${path} não foram salvas.` }
}
