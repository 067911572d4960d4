/*
 * Builds small modal dialogs from plain DOM elements and turns the outcome into a promise or, for
 * the cover, into module state. All of them go through `openDialog`, whose close callback gives
 * the cancelled answer. A button settles the promise before it closes its dialog, so the answer
 * that the callback gives afterwards has no effect.
 */
import type { MessageBoxOptions } from '../dialog-data'
import { button, element, openDialog } from './elements'

const ICONS = { none: '', info: 'ℹ', question: '❓', warning: '⚠', error: '⛔' }

/** Answers the index of the chosen button. */
export function showMessage(options: MessageBoxOptions): Promise<number> {
  const { type = 'none', title, message, detail = '', buttons, defaultId = 0, cancelId = 0 } = options
  return new Promise((resolve) => {
    // Each index is taken from the order of `buttons`, before the footer reverses the elements:
    // ['Replace', 'Cancel'] puts Cancel first on the page and still answers 0 for Replace.
    const choices = buttons.map((label, index) => {
      const choice = button(index === defaultId ? 'primary' : 'ghost', label, () => {
        resolve(index)
        dialog.close()
      })
      choice.autofocus = index === defaultId
      return choice
    })
    const icon = element('span', { className: 'icon', textContent: ICONS[type], ariaHidden: 'true' })
    // Without a title the message becomes the heading and is left out here. Title 'A', message 'B'
    // and no detail give the single paragraph 'B'.
    const texts = [title ? message : '', detail].filter(Boolean)
    const dialog = openDialog(
      'narrow',
      () => resolve(cancelId),
      element('header', {}, ...(ICONS[type] ? [icon] : []), element('h2', { textContent: title || message })),
      element(
        'div',
        { className: 'body message' },
        ...texts.map((textContent) => element('p', { textContent })),
      ),
      // The main button stands last.
      element('footer', {}, ...choices.reverse()),
    )
  })
}

/** null when cancelled or left empty. */
export function askForName(label: string, action: string, cancel: string): Promise<string | null> {
  return new Promise((resolve) => {
    const name = element('input', { className: 'input', ariaLabel: label, autofocus: true })
    const accept = () => {
      resolve(name.value.trim() || null)
      dialog.close()
    }
    const dialog = openDialog(
      'narrow',
      () => resolve(null),
      element('header', {}, element('h2', { textContent: label })),
      element('div', { className: 'body' }, name),
      element(
        'footer',
        {},
        button('ghost', cancel, () => dialog.close()),
        button('primary', action, accept),
      ),
    )
    name.addEventListener('keydown', (event) => event.key === 'Enter' && accept())
  })
}

let cover: HTMLDialogElement | null = null

/** Keeps the page from being used while a dialog of the system is open; null uncovers it. */
export function coverPage(text: string | null): void {
  const before = cover
  // With null for a text, `cover` stays empty, so the close event that follows finds nothing to
  // restore in `again`.
  cover = null
  before?.close()
  if (text === null) return
  // Escape would close it, but not the system's dialog.
  const again = () => cover && coverPage(text)
  cover = openDialog('cover', again, element('p', { textContent: text }))
}
