/*
 * Shows the R in use, or how to install one where none was found, and lets the user search again
 * or point to an Rscript. The data about R isn't held here: it arrives as a prop, while searching
 * and adopting a path both force a refresh of the shared store. Three cases of that prop decide
 * the layout: null shows a loading line, an unavailable R brings its error and the installation
 * steps, and an available one brings its facts and library folders.
 */
import type { AppInfo } from '../../../shared/app'
import { CRAN_SITE } from '../../../shared/constants'
import type { RInfo } from '../../../shared/r'
import {
  Alert,
  api,
  Button,
  Loading,
  openSettings,
  Section,
  shortPath,
  Tag,
  useI18n,
  useOneAtATime,
  useStore,
} from '../../shell'
import { ExternalButton, OpenButton } from '../parts'
import { Fact, Known } from './Known'
import { PrepareButton } from './PrepareButton'
import { chooseProgram, type Program, tellFound } from './program'
import { rOrigemLabel, rVeioNoPacote } from './rOrigin'

/**
 * Only the host is shown in the installation steps, without scheme or path. The URL constructor
 * throws on an address that isn't absolute, and here it runs as the module loads, so the constant
 * must stay a full address.
 */
const CRAN_HOST = new URL(CRAN_SITE).host

export interface RuntimeTabProps {
  /**
   * Null means that there is no answer yet, which differs from an answer whose available is false.
   */
  rInfo: RInfo | null
  appInfo: AppInfo | null
  onOpenExternal: (address: string) => Promise<void>
}

/** The R that analyses run with. */
export function RuntimeTab({ rInfo, appInfo, onOpenExternal }: RuntimeTabProps) {
  const { t } = useI18n()
  const [searching, search] = useOneAtATime()
  const [choosing, choose] = useOneAtATime()
  // Stays false while rInfo is null, so the error and the installation steps don't flash up during
  // the first search.
  const missing = rInfo !== null && !rInfo.available
  return (
    <>
      <Section
        icon="⚙️"
        title="R"
        aside={rInfo?.available && <Tag variant="ok">{t('config.r.detectado.tag')}</Tag>}
      >
        {!rInfo && <Loading text={t('config.r.procurando')} />}
        {missing && <Missing error={rInfo.error} />}
        {rInfo?.available && <Found rInfo={rInfo} appInfo={appInfo} />}
        <div className="actions">
          <PrepareButton primary={missing} />
          <Button loading={searching} onClick={() => search(searchR)}>
            {t('config.r.acao.procurar')}
          </Button>
          <Button
            variant="ghost"
            loading={choosing}
            title={t('config.r.acao.indicar_dica')}
            onClick={() => choose(() => chooseProgram('r', appInfo, adopt))}
          >
            {t(missing ? 'config.r.acao.indicar' : 'config.r.acao.indicar_outro')}
          </Button>
          <ExternalButton
            label={t('config.r.acao.baixar')}
            address={CRAN_SITE}
            onOpenExternal={onOpenExternal}
          />
        </div>
        {missing && (
          <p className="dim">
            {t('config.r.local_nao_padrao_antes')} <span className="mono">Rscript</span>{' '}
            {t('config.r.local_nao_padrao_depois')}
          </p>
        )}
      </Section>
      {missing && <InstallSteps />}
      {rInfo?.available && <Libraries paths={rInfo.libPaths} />}
    </>
  )
}

/** Looks for R anew, and tells what came of it: where nothing has changed, the screen stays as it was. */
export async function searchR() {
  // The store is reached through getState rather than a hook, so this can be called from outside a
  // component.
  const { refreshR } = useStore.getState()
  await refreshR(true)
  // Read again after the wait, because the state taken before the refresh would still hold the
  // earlier rInfo.
  const { rInfo } = useStore.getState()
  if (rInfo) tellFound('r', programOf(rInfo))
}

/**
 * The refresh comes after the path is set, so that the store is asked about R with the new choice
 * in place. It runs even if the chosen program turns out to be unavailable, but not if setting the
 * path throws. The answer describes the chosen program, not what the refresh found.
 */
async function adopt(path: string) {
  const chosen = await api.r.setPath(path)
  await useStore.getState().refreshR(true)
  return programOf(chosen)
}

function programOf(rInfo: RInfo): Program {
  // The version must come after the spread, or the raw one, which may be empty, would win over the
  // fallback.
  return { ...rInfo, version: versionOf(rInfo), path: rInfo.rscriptPath }
}

function versionOf({ version, versionMajorMinor }: RInfo) {
  // An empty version falls through as well as an absent one: with version '' and versionMajorMinor
  // '4.3', the result is '4.3'.
  return version || versionMajorMinor
}

function Missing({ error }: { error: string | undefined }) {
  const { t } = useI18n()
  return (
    <Alert kind="error" title={t('config.r.ausente.titulo')}>
      {t('config.r.ausente.texto')}
      {error && (
        <p className="small">
          {t('config.r.ausente.detalhe')} <span className="mono">{error}</span>
        </p>
      )}
    </Alert>
  )
}

function Found({ rInfo, appInfo }: { rInfo: RInfo; appInfo: AppInfo | null }) {
  const { t } = useI18n()
  const { platform, rHome, rscriptPath } = rInfo
  // While appInfo is null the platform is null too, so the test for a Mac fails and the path is
  // labelled Rscript until more is known.
  const app = { resourcesPath: appInfo?.resourcesPath ?? null, platform: appInfo?.platform ?? null }
  // The R that comes with the application on a Mac is started by another program.
  const isRscript = app.platform !== 'darwin' || !rVeioNoPacote({ rscriptPath, rHome, ...app })
  return (
    <Known>
      <Fact label={t('config.r.campo.versao')} value={versionOf(rInfo)} />
      <Fact label={t('config.r.campo.plataforma')} value={platform} />
      <Fact label={t('config.r.campo.origem')} value={rOrigemLabel(t, rInfo, appInfo)} />
      <Fact label="R_HOME" value={rHome} mono />
      <Fact
        label={isRscript ? 'Rscript' : t('config.r.campo.executavel')}
        value={rscriptPath}
        mono
        show={t('config.r.mostrar_rscript')}
      />
    </Known>
  )
}

/**
 * The path serves as the key of its row, so the list must not hold the same folder twice. Long
 * paths are shortened for display, while the tooltip and the open button keep the full one.
 */
function Libraries({ paths }: { paths: string[] }) {
  const { t, tn } = useI18n()
  return (
    <Section
      icon="📚"
      title={t('config.r.bibliotecas.titulo')}
      aside={<span className="small faint">{tn('config.r.bibliotecas.pastas', paths.length)}</span>}
    >
      <p className="dim">{t('config.r.bibliotecas.descricao')}</p>
      {paths.length === 0 ? (
        <p className="dim">{t('config.r.bibliotecas.vazio')}</p>
      ) : (
        <div className="table with-actions">
          <table>
            <thead>
              <tr>
                <th>#</th>
                <th>{t('config.coluna.caminho')}</th>
                <th>{t('config.coluna.acao')}</th>
              </tr>
            </thead>
            <tbody>
              {paths.map((path, i) => (
                <tr key={path}>
                  <td className="faint">{i + 1}</td>
                  <td className="rest mono" title={path}>
                    {shortPath(path, 90)}
                  </td>
                  <td>
                    <OpenButton path={path} />
                  </td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
      <Button size="sm" title={t('config.r.ver_pacotes_dica')} onClick={() => openSettings('pacotes')}>
        {t('config.r.ver_pacotes')} <span aria-hidden="true">→</span>
      </Button>
    </Section>
  )
}

function InstallSteps() {
  const { t } = useI18n()
  // One element serves the steps for both systems, so the host reads the same in each.
  const host = <span className="mono">{CRAN_HOST}</span>
  // The closing step takes its words from the key that labels the search button above, so the two
  // can't drift apart when a translation changes.
  const last = (
    <li>
      {t('config.r.passo_voltar_antes')} <strong>{t('config.r.acao.procurar')}</strong>.
    </li>
  )
  return (
    <Section icon="🔧" title={t('config.r.instalar')}>
      <div className="two">
        <div>
          <h3>{t('config.r.windows.titulo')}</h3>
          <ol className="steps dim">
            <li>
              {t('config.r.windows.passo1_antes')} {host}
              {t('config.r.windows.passo1_depois')}
            </li>
            <li>{t('config.r.windows.passo2')}</li>
            <li>
              {t('config.r.windows.passo3_antes')}{' '}
              <span className="mono">C:\Program Files\R\R-4.x.x\bin\Rscript.exe</span>.
            </li>
            {last}
          </ol>
        </div>
        <div>
          <h3>{t('config.r.macos.titulo')}</h3>
          <ol className="steps dim">
            <li>
              {t('config.r.macos.passo1_antes')} <span className="mono">.pkg</span>{' '}
              {t('config.r.macos.passo1_meio')} {host}.
            </li>
            <li>{t('config.r.macos.passo2')}</li>
            <li>
              {t('config.r.macos.passo3_antes')} <span className="mono">/usr/local/bin/Rscript</span>{' '}
              {t('config.r.macos.passo3_ou')} <span className="mono">/opt/homebrew/bin/Rscript</span>.
            </li>
            {last}
          </ol>
        </div>
      </div>
    </Section>
  )
}
