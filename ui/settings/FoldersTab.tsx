/*
 * Shows the workspace folder with the means to change or open it, and below it a table of the
 * application's own folders. The workspace part draws straight from the settings, while the table
 * waits for the application info, so the first can be used before the second is there. Opening and
 * changing are left to helpers shared with other settings screens.
 */
import type { AppInfo, ShownSettings } from '../../shared/app'
import { Alert, Button, Loading, Section, useI18n, useOneAtATime } from '../shell'
import { openFolder } from './open'
import { CodeBox, FolderTable } from './parts'
import { changeWorkspace } from './workspace'

export interface FoldersTabProps {
  settings: ShownSettings
  /**
   * Null while the info is still unknown; only the table of system folders gives way to a loading
   * line then.
   */
  appInfo: AppInfo | null
}

/** Where the researcher's files go, and where the application keeps its own. */
export function FoldersTab({ settings, appInfo }: FoldersTabProps) {
  const { t } = useI18n()
  return (
    <>
      <Workspace path={settings.workspacePath} other={settings.otherWorkspacePath} />
      <Section icon="💾" title={t('config.pastas.sistema.titulo')}>
        <p className="dim">{t('config.pastas.sistema.descricao')}</p>
        {appInfo ? (
          <FolderTable
            heading={t('config.coluna.pasta')}
            folders={[
              {
                name: t('config.pastas.sistema.dados'),
                hint: t('config.pastas.sistema.dados_dica'),
                path: appInfo.userDataPath,
              },
              {
                name: t('config.pastas.sistema.recursos'),
                hint: t('config.pastas.sistema.recursos_dica'),
                path: appInfo.resourcesPath,
              },
            ]}
          />
        ) : (
          <Loading text={t('config.lendo_info')} />
        )}
      </Section>
    </>
  )
}

/**
 * Keeps no copy of the path: what is shown is what the settings hold, so a change appears once new
 * settings come down as props. An empty path shows a placeholder and disables the open button, as
 * there is no folder to hand over. The warning appears only when a second path is given.
 */
function Workspace({ path, other }: { path: string; other: string | undefined }) {
  const { t } = useI18n()
  // The flag is true while the change runs and puts the button in its loading state.
  const [choosing, run] = useOneAtATime()
  return (
    <Section icon="🗂️" title={t('config.pastas.trabalho.titulo')}>
      <p className="dim">{t('config.pastas.trabalho.descricao')}</p>
      <CodeBox code={path || t('config.pastas.trabalho.nao_definida')} />
      {other && <Alert kind="warning">{t('config.pastas.trabalho.outra', { caminho: other })}</Alert>}
      <div className="actions">
        <Button
          title={t('config.pastas.trabalho.alterar_dica')}
          loading={choosing}
          onClick={() => run(changeWorkspace)}
        >
          {t('config.pastas.trabalho.alterar')}
        </Button>
        <Button
          variant="ghost"
          title={t('config.pastas.trabalho.abrir_dica')}
          disabled={!path}
          onClick={() => openFolder(path)}
        >
          {t('acao.abrir')}
        </Button>
      </div>
      <Alert quiet title={t('config.pastas.troca.titulo')}>
        {t('config.pastas.troca.texto_antes')} <strong>{t('config.pastas.troca.destaque')}</strong>{' '}
        {t('config.pastas.troca.texto_depois')}
      </Alert>
    </Section>
  )
}
