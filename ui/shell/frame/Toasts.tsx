/*
 * Draws the store's messages as a live log and fades those that cover what the user is after.
 * React renders the list, while the fading works beside it: listeners on the window compare boxes
 * on the screen and set a class on the message elements directly, without a new render.
 */
import { useEffect, useRef } from 'react'
import { useI18n } from '../i18n'
import { Button, Icon, IconButton, KIND_SIGN } from '../kit'
import { useStore } from '../store'
import './toasts.css'

/** The messages of the application, the newest on top. They stay within reach while a dialog is open. */
export function Toasts() {
  const { t } = useI18n()
  const toasts = useStore((state) => state.toasts)
  const dismissToast = useStore((state) => state.dismissToast)
  const list = useRef<HTMLDivElement>(null)
  // Runs once, after the first render. The list is drawn even without messages, so `list.current`
  // is set by then, and later messages are found because `stepAside` reads the children anew at
  // each event. Its answer serves as the effect's clean-up.
  useEffect(() => stepAside(list.current!), [])
  return (
    <div
      ref={list}
      className="toasts"
      data-react-aria-top-layer="true"
      role="log"
      aria-live="polite"
      aria-label={t('aviso.nome')}
    >
      {toasts.map(({ id, kind, title, message, action }) => (
        <div key={id} className={`toast ${kind}`} role={kind === 'error' ? 'alert' : undefined}>
          <Icon>{KIND_SIGN[kind]}</Icon>
          <div className="text">
            <b>{title}</b>
            {message && <p>{message}</p>}
            {action && (
              <Button
                size="sm"
                onClick={() => {
                  // The message goes first, so it is gone even if the action throws.
                  dismissToast(id)
                  action.run()
                }}
              >
                {action.label}
              </Button>
            )}
          </div>
          <IconButton title={t('acao.fechar')} size="sm" onClick={() => dismissToast(id)}>
            ✕
          </IconButton>
        </div>
      ))}
    </div>
  )
}

/** Messages fade where somebody wants what lies below them: under the pointer, or by the keyboard. Answers how to stop. */
function stepAside(list: HTMLElement): () => void {
  const fade = (isWanted: (toast: Element) => boolean) => {
    for (const toast of list.children) toast.classList.toggle('aside', isWanted(toast))
  }
  // Boxes are compared because the event may belong to an element below the message. If the target
  // is inside the message itself, that one stays unfaded, so its buttons can be used.
  const point = ({ clientX: x, clientY: y, target }: PointerEvent) =>
    fade((toast) => {
      const { left, right, top, bottom } = toast.getBoundingClientRect()
      return x > left && x < right && y > top && y < bottom && !toast.contains(target as Node)
    })
  const focus = ({ target }: FocusEvent) => {
    // Focus inside the list, or on something that is no element, brings all messages back.
    if (!(target instanceof Element) || list.contains(target)) return fade(() => false)
    const below = target.getBoundingClientRect()
    // What fills the window is no button that a message could hide.
    const isSmall = below.width * below.height < 0.1 * innerWidth * innerHeight
    // In a window of 1200 × 800 the limit is 96,000 square pixels: a button of 120 × 32 (3,840)
    // can fade a message, a panel of 600 × 400 (240,000) can't. Boxes that merely share an edge
    // don't meet.
    fade((toast) => {
      const { left, right, top, bottom } = toast.getBoundingClientRect()
      const meets = below.left < right && below.right > left && below.top < bottom && below.bottom > top
      return isSmall && meets
    })
  }
  addEventListener('pointermove', point)
  // `focusin` bubbles up to the window; `focus` doesn't.
  addEventListener('focusin', focus)
  return () => {
    removeEventListener('pointermove', point)
    removeEventListener('focusin', focus)
  }
}
