/*
 * Shows where the application's own files lie on disk and what can be rebuilt there. Two paths
 * come out of the application info, the data folder as given and a cache folder joined to it, and
 * both feed the path box, the open buttons and the folder table. The list of stored models gets
 * the same info and works out its own folder. Nothing here reads the disk; folders are only named
 * and handed to the file manager on a click.
 */
import type { AppInfo } from '../../shared/app'
import { Alert, Button, Icon, Loading, Section, useI18n } from '../shell'
import { ModelosGuardados } from './ModelosGuardados'
import { joinSystemPath, openFolder } from './open'
import { CodeBox, FolderTable } from './parts'

/** What the application keeps on the machine and can fetch or make again. */
export function CacheTab({ appInfo }: { appInfo: AppInfo | null }) {
  const { t } = useI18n()
  // The info is null until it is known, and everything below needs it, the model list included,
  // whose prop doesn't admit null. The return must stay after the hook above, since React wants
  // the same hooks in each render.
  if (!appInfo) return <Loading text={t('config.lendo_info')} />
  const dataFolder = appInfo.userDataPath
  // The platform decides the separator and trailing separators of the base are dropped: D:\app\ on
  // win32 gives D:\app\cache, and /srv/app on linux gives /srv/app/cache.
  const cacheFolder = joinSystemPath(dataFolder, 'cache', appInfo.platform)
  return (
    <>
      <ModelosGuardados appInfo={appInfo} />
      <div className="two">
        <Section icon="🗃️" title={t('config.cache.conversoes.titulo')}>
          <p className="dim">{t('config.cache.conversoes.descricao')}</p>
          <CodeBox code={cacheFolder} />
          <div className="actions">
            <Button
              title={t('config.acao.abrir_caminho', { caminho: dataFolder })}
              onClick={() => openFolder(dataFolder)}
            >
              {t('config.cache.acao.abrir_pasta')}
            </Button>
            <Button
              variant="ghost"
              title={t('config.acao.abrir_caminho', { caminho: cacheFolder })}
              onClick={() => openFolder(cacheFolder)}
            >
              {t('config.cache.acao.abrir_cache')}
            </Button>
          </div>
          <Alert quiet title={t('config.cache.espaco.titulo')}>
            {t('config.cache.espaco.texto')}
          </Alert>
        </Section>
        <Section icon="♻️" title={t('config.cache.refazer.titulo')}>
          <p className="dim">{t('config.cache.refazer.descricao')}</p>
          <ul className="bullets dim">
            <li>{t('config.cache.refazer.motivo1')}</li>
            <li>{t('config.cache.refazer.motivo2')}</li>
            <li>{t('config.cache.refazer.motivo3')}</li>
          </ul>
          <p className="dim">
            {t('config.cache.refazer.visualizador_antes')} <em>{t('config.cache.refazer.etiqueta')}</em>{' '}
            {t('config.cache.refazer.visualizador_meio')} <Icon>🔄</Icon>{' '}
            {t('config.cache.refazer.visualizador_depois')}
          </p>
        </Section>
      </div>
      <Section icon="📍" title={t('config.cache.pastas.titulo')}>
        <FolderTable
          heading={t('config.coluna.conteudo')}
          folders={[
            {
              name: t('config.cache.pastas.cache'),
              hint: t('config.cache.pastas.cache_dica'),
              path: cacheFolder,
            },
            {
              name: t('config.cache.pastas.dados'),
              hint: t('config.cache.pastas.dados_dica'),
              path: dataFolder,
            },
          ]}
        />
        <p className="small faint">{t('config.cache.nota_pastas')}</p>
      </Section>
    </>
  )
}
