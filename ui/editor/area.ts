import { loadedEditor } from './load'

// What a screen does with the editor that stands in an area of its page, and with the text area that stands in for it.

export function areaAlternativa(area: HTMLElement | null): HTMLTextAreaElement | null {
  return area?.querySelector<HTMLTextAreaElement>('textarea.input') ?? null
}

function editorDoHost(area: HTMLElement | null) {
  const living = area && loadedEditor()?.editor.getEditors()
  return living ? living.find((widget) => area.contains(widget.getContainerDomNode())) : undefined
}

export function selecaoDoEditor(area: HTMLElement | null): string {
  const plain = areaAlternativa(area)
  if (plain) return plain.value.slice(plain.selectionStart, plain.selectionEnd)
  const widget = editorDoHost(area)
  const selection = widget?.getSelection()
  return (selection && widget?.getModel()?.getValueInRange(selection)) ?? ''
}

/** Answers whether the text is there; without the widget the caller has to put it into its own. */
export function inserirNoCursor(area: HTMLElement | null, text: string): boolean {
  const monaco = loadedEditor()
  const widget = editorDoHost(area)
  const range = widget?.getSelection()
  if (!monaco || !widget || !range) return false
  widget.pushUndoStop()
  widget.executeEdits('insert', [{ range, text }], ([undo]) => {
    const { endLineNumber, endColumn } = undo!.range
    return [new monaco.Selection(endLineNumber, endColumn, endLineNumber, endColumn)]
  })
  widget.pushUndoStop()
  widget.focus()
  return true
}

/** As `inserirNoCursor`, but no code stands before or behind the text on its lines. */
export function insertInLines(area: HTMLElement | null, text: string): boolean {
  const widget = editorDoHost(area)
  const range = widget?.getSelection()
  const line = (number: number) => widget?.getModel()?.getLineContent(number) ?? ''
  if (!range) return false
  const before =
    line(range.startLineNumber)
      .slice(0, range.startColumn - 1)
      .trim() && '\n'
  const behind =
    line(range.endLineNumber)
      .slice(range.endColumn - 1)
      .trim() && '\n'
  return inserirNoCursor(area, `${before}${text}${behind}`)
}

/** Puts a text in the place of the whole one, which "undo" brings back. Answers as `inserirNoCursor`. */
export function substituirNoEditor(area: HTMLElement | null, text: string): boolean {
  const widget = editorDoHost(area)
  const range = widget?.getModel()?.getFullModelRange()
  if (!widget || !range) return false
  widget.setSelection(range)
  return inserirNoCursor(area, text)
}
