import { type ComponentProps, createContext, type ReactNode, use, useEffect, useState } from 'react'
import { Dialog, Heading, ModalOverlay, Modal as Overlay } from 'react-aria-components/Modal'
import { useI18n } from '../i18n'
import { Button, classes, IconButton } from './Button'

export interface ModalProps {
  open: boolean
  title: ReactNode
  /** Escape, the cross and a press beside the dialog ask for it; the caller clears `open`. */
  onClose: () => void
  /** Buttons, the main one last. */
  footer?: ReactNode
  width?: 'narrow' | 'wide'
  children?: ReactNode
}

/** Whether what a dialog belongs to is in sight. Its dialogs close with it, or they would lie over what comes next. */
export const InSight = createContext(true)

export function Modal({ open, title, onClose, footer, width, children }: ModalProps) {
  const { t } = useI18n()
  const inSight = use(InSight)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the going out of sight closes it
  useEffect(() => {
    if (open && !inSight) onClose()
  }, [inSight])
  return (
    <ModalOverlay
      className="backdrop"
      isOpen={open && inSight}
      onOpenChange={(isOpen) => isOpen || onClose()}
      // A press that began inside, such as one that selects text, never closes the dialog.
      onMouseDown={(event) => event.target === event.currentTarget && onClose()}
    >
      <Overlay className="contents">
        <Dialog className={classes('dialog', width)} render={(props) => <DialogElement {...props} />}>
          <header>
            <Heading slot="title" level={2}>
              {title}
            </Heading>
            <IconButton title={t('acao.fechar')} size="sm" onClick={onClose}>
              ✕
            </IconButton>
          </header>
          <div className="body" ref={reachWhileScrolling}>
            {children}
          </div>
          {footer && <footer>{footer}</footer>}
        </Dialog>
      </Overlay>
    </ModalOverlay>
  )
}

/** Tab reaches the body of a dialog that doesn't show all of it, so that the keyboard scrolls even plain text. */
function reachWhileScrolling(body: HTMLDivElement) {
  const observer = new ResizeObserver(() => {
    if (body.scrollHeight > body.clientHeight) body.tabIndex = 0
    else body.removeAttribute('tabindex')
  })
  observer.observe(body)
  return () => observer.disconnect()
}

/**
 * The element of every dialog. While it opens it counts as the top layer: the dialog below would otherwise take the
 * focus back from a field that has it from the start.
 */
export function DialogElement(props: ComponentProps<'section'>) {
  const [isOpening, setOpening] = useState(true)
  useEffect(() => setOpening(false), [])
  return (
    <section role="dialog" {...props} aria-modal="true" data-react-aria-top-layer={isOpening || undefined} />
  )
}

export interface ConfirmDialogProps {
  open: boolean
  title: ReactNode
  message: ReactNode
  confirmLabel?: string
  danger?: boolean
  /** Doesn't close the dialog: the caller clears `open`. */
  onConfirm: () => void
  onCancel: () => void
}

export function ConfirmDialog({
  open,
  title,
  message,
  confirmLabel,
  danger = false,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const { t } = useI18n()
  return (
    <Modal
      open={open}
      title={title}
      onClose={onCancel}
      width="narrow"
      footer={
        <>
          <Button variant="ghost" onClick={onCancel}>
            {t('acao.cancelar')}
          </Button>
          <Button variant={danger ? 'danger' : 'primary'} onClick={onConfirm}>
            {confirmLabel ?? t('acao.confirmar')}
          </Button>
        </>
      }
    >
      <div className="small dim">{message}</div>
    </Modal>
  )
}
