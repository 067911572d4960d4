import { OPENNEURO_SITE } from '../../shared/constants'
import { abrirPaleta } from '../palette/open'
import { api } from '../shell/api'
import { MenuBar } from '../shell/frame/MenuBar'
import { useI18n } from '../shell/i18n'
import { Icon, IconButton, Tag } from '../shell/kit'
import { logoUrl } from '../shell/pictures'
import { useStore } from '../shell/store'
import { AccountMenu } from './AccountMenu'

export function Titlebar() {
  const { t, tn } = useI18n()
  const auth = useStore((state) => state.auth)
  const session = auth.state === 'signed-in' ? auth.session : null
  return (
    <header className="titlebar">
      <Brand />
      <MenuBar />
      <span className="spacer" />
      <button
        type="button"
        className="palette-button"
        title={t('paleta.abrir.dica')}
        aria-keyshortcuts="Control+K Meta+K"
        onClick={abrirPaleta}
      >
        <Icon>🔎</Icon>
        {t('paleta.abrir')}
        <kbd>{t('paleta.atalho', { tecla: 'K' })}</kbd>
      </button>
      {session?.offline && (
        <Tag variant="warn" title={t('titulo.offline.dica')}>
          ◍ {t('titulo.offline')} · {tn('titulo.offline.dias', session.offlineDaysLeft)}
        </Tag>
      )}
      {session && <AccountMenu user={session.user} />}
      <IconButton title={t('titulo.ajuda')} size="sm" onClick={api_openHelp}>
        ?
      </IconButton>
    </header>
  )
}

function Brand() {
  return (
    <div className="brand">
      <img src={logoUrl} width={20} height={20} alt="" />
      <span>
        Trevalion <span>Lumacrest</span>
      </span>
    </div>
  )
}

/** Help lives at the lab's own portal, whose start page leads to it. */
export async function api_openHelp() {
  await api.app.openExternal(useStore.getState().settings?.portalUrl || OPENNEURO_SITE)
}
