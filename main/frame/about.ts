import { APP_NAME, DEFAULT_PORTAL_URL, ORG } from '../../shared/constants'
import { openExternalUrl } from '../app/external'
import { log } from '../app/logger'
import { getMainWindow } from '../app/main-window'
import { currentHost } from '../app/platform'
import { t } from '../app/translation'
import { componentVersions } from './versions'

const OPEN_PORTAL = 1

export async function showAboutDialog(): Promise<void> {
  const host = currentHost()
  const { appVersion, platform, arch } = host.facts()
  const detail = [
    t('menu.sobre.versao', { versao: appVersion }),
    componentVersions().join(' · '),
    t('menu.sobre.plataforma', { plataforma: platform, arquitetura: arch }),
    '',
    ORG,
    t('menu.sobre.descricao_1'),
    t('menu.sobre.descricao_2'),
    '',
    DEFAULT_PORTAL_URL,
  ]
  try {
    const button = await host.messageBox(getMainWindow(), {
      type: 'info',
      title: t('menu.sobre', { app: APP_NAME }),
      message: APP_NAME,
      detail: detail.join('\n'),
      buttons: [t('acao.fechar'), t('menu.sobre.abrir_portal')],
      defaultId: 0,
      cancelId: 0,
    })
    if (button === OPEN_PORTAL) openExternalUrl(DEFAULT_PORTAL_URL)
  } catch (error) {
    log.error('Falha ao exibir a caixa "Sobre":', error)
  }
}

/** The standard panel of macOS, which other systems don't have. */
export function aplicarPainelSobre(): void {
  const host = currentHost()
  const { platform, appVersion, hostName, hostVersion } = host.facts()
  if (platform !== 'darwin') return
  host.setAboutPanel({
    applicationName: APP_NAME,
    applicationVersion: appVersion,
    version: `${hostName} ${hostVersion}`,
    copyright: `© 2026 ${ORG}`,
    credits: t('sobre.creditos'),
  })
}
