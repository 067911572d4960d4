/*
 * Lays out the settings screen: a heading, the row of tabs and the content of the active one. The
 * route's parameters decide the tab, and switching goes through the shell's navigation, so no tab
 * is remembered here. Until the settings are in the store a loading line takes the place of the
 * tabs, and the content relies on that. The same route can also carry an action, which is run once
 * for that route.
 */
import { useEffect } from 'react'
import { APP_NAME, DEFAULT_PORTAL_URL } from '../../shared/constants'
import {
  Icon,
  Loading,
  openSettings,
  PageHead,
  type Route,
  type SettingsTab,
  Tabs,
  useI18n,
  useRoute,
  useStore,
} from '../shell'
import { AboutTab } from './AboutTab'
import { AccountTab } from './AccountTab'
import { AppearanceTab } from './AppearanceTab'
import { CacheTab } from './CacheTab'
import { FoldersTab } from './FoldersTab'
import { openExternal } from './open'
import { RigorTab } from './RigorTab'
import { PackagesTab, PythonTab, RuntimeTab, searchR } from './runtimes'
import { normalizeTab, TABS } from './tabs'
import './settings.css'
import './runtimes/runtimes.css'

/** Everything that can be set; the address alone says which tab is shown. */
export function SettingsView() {
  const { t } = useI18n()
  const route = useRoute()
  const { params } = route
  const loaded = useStore((state) => state.settings !== null)
  // The action is passed along with the tab name, so both have a say in which tab is shown.
  const tab = normalizeTab(params.aba, params.acao)
  // Called before the settings are known to be loaded, so a requested action doesn't wait for
  // them.
  useAction(route)

  return (
    <div className="settings">
      <PageHead
        title={t('config.titulo')}
        subtitle={loaded ? t('config.subtitulo', { app: APP_NAME }) : t('config.carregando.subtitulo')}
      />
      {loaded ? (
        <Tabs<SettingsTab>
          label={t('config.titulo')}
          active={tab}
          onChange={openSettings}
          tabs={TABS.map(({ id, icon }) => ({
            id,
            label: (
              <>
                <Icon>{icon}</Icon>
                {t(`config.aba.${id}`)}
              </>
            ),
          }))}
        >
          <div className="page">
            <Content tab={tab} />
          </div>
        </Tabs>
      ) : (
        <div className="page">
          <Loading text={t('config.carregando.preferencias')} />
        </div>
      )}
    </div>
  )
}

function Content({ tab }: { tab: SettingsTab }) {
  // Never null here, because the parent draws this only once the settings are loaded. Drawing it
  // elsewhere would need the same check.
  const settings = useStore((state) => state.settings)!
  const appInfo = useStore((state) => state.appInfo)
  const rInfo = useStore((state) => state.rInfo)
  const session = useStore(({ auth }) => (auth.state === 'signed-in' ? auth.session : null))
  // The first address that isn't empty wins: the settings, then the session, then the default. The
  // operator matters, as an empty string must fall through too, which ?? would not allow.
  const portalUrl = settings.portalUrl || session?.portalUrl || DEFAULT_PORTAL_URL

  switch (tab) {
    case 'conta':
      return <AccountTab session={session} portalUrl={portalUrl} onOpenExternal={openExternal} />
    case 'r':
      return <RuntimeTab rInfo={rInfo} appInfo={appInfo} onOpenExternal={openExternal} />
    case 'python':
      return <PythonTab appInfo={appInfo} onOpenExternal={openExternal} />
    case 'pacotes':
      return <PackagesTab rInfo={rInfo} />
    case 'cache':
      return <CacheTab appInfo={appInfo} />
    case 'pastas':
      return <FoldersTab settings={settings} appInfo={appInfo} />
    case 'rigor':
      return <RigorTab />
    case 'aparencia':
      return <AppearanceTab settings={settings} />
    case 'sobre':
      return <AboutTab appInfo={appInfo} portalUrl={portalUrl} onOpenExternal={openExternal} />
  }
}

/**
 * Kept outside the component so that it outlives it: closing the settings and opening them on the
 * same route object doesn't repeat the action.
 */
let handled: Route | null = null

/** What another part of the application asks for, each time that it asks. */
function useAction(route: Route) {
  useEffect(() => {
    // Compares the object, not its contents. A new route with the same parameters is a new request
    // and runs again, while one marked as revisited doesn't.
    if (route === handled || route.revisited) return
    // Noted before acting, and for routes without an action too, so a second run of the effect for
    // this route stops at the check above.
    handled = route
    if (route.params.acao === 'verificar-r') searchR()
  }, [route])
}
