import css from './dialogs.css?inline'

type Tags = HTMLElementTagNameMap

/** `element('p', { textContent: 'Hello' })` */
export function element<T extends keyof Tags>(
  tag: T,
  properties: Partial<Tags[T]> = {},
  ...children: Node[]
): Tags[T] {
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...children)
  return made
}

export function button(className: string, textContent: string, onclick: () => void): HTMLButtonElement {
  return element('button', { type: 'button', className: `button ${className}`, textContent, onclick })
}

let styled = false

/** A dialog above everything else, also above the page's own ones. Goes from the page when it is closed. */
export function openDialog(className: string, onClose: () => void, ...children: Node[]): HTMLDialogElement {
  if (!styled) document.head.append(element('style', { textContent: css }))
  styled = true
  const dialog = element('dialog', { className: `dialog of-window ${className}` }, ...children)
  // Keeps the page's own dialogs from taking the focus back.
  dialog.dataset.reactAriaTopLayer = 'true'
  dialog.addEventListener('keydown', (event) => event.stopPropagation())
  dialog.addEventListener('close', () => {
    dialog.remove()
    onClose()
  })
  document.body.append(dialog)
  dialog.showModal()
  return dialog
}

/** One of the window's own, or of the page's. */
export function hasOpenDialog(): boolean {
  return document.querySelector('dialog.of-window, [aria-modal=true]') !== null
}
