import { useI18n } from '../i18n'
import { Button, Icon, IconButton, KIND_SIGN } from '../kit'
import { useStore } from '../store'
import './toasts.css'

/** The messages of the application, the newest on top. They stay within reach while a dialog is open. */
export function Toasts() {
  const { t } = useI18n()
  const toasts = useStore((state) => state.toasts)
  const dismissToast = useStore((state) => state.dismissToast)
  return (
    <div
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
