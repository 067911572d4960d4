import { useEffect } from 'react'
import { isRunning, reloadDownloads, useDownloads } from '../downloads'
import { isInProgress, reloadJobs, useJobs } from '../runs'
import {
  Button,
  navigate,
  openExternal,
  PageHead,
  ROUTES,
  type TabItem,
  Tabs,
  useI18n,
  useRoute,
} from '../shell'
import { DownloadsTab } from './DownloadsTab'
import { JobsTab } from './JobsTab'
import { usePortalHistory } from './portal'
import { SearchesTab } from './SearchesTab'
import './history.css'

const TABS = ['buscas', 'downloads', 'execucoes'] as const
type HistoryTab = (typeof TABS)[number]

export function normalizeTab(value: string | undefined): HistoryTab {
  return TABS.find((tab) => tab === value) ?? 'buscas'
}

/** What was searched, downloaded and run. */
export function HistoryView() {
  const { t } = useI18n()
  const tab = normalizeTab(useRoute().params.aba)
  const link = usePortalHistory()
  const onTheWay = useDownloads(({ downloads }) => downloads.filter(isRunning).length)
  const inProgress = useJobs(({ jobs }) => jobs.filter(isInProgress).length)
  useEffect(() => {
    reloadDownloads()
    reloadJobs()
  }, [])
  const openPortal = () => openExternal(link, 'historico.toast.navegador_erro')
  const tabs: TabItem<HistoryTab>[] = [
    { id: 'buscas', label: t('historico.aba.buscas') },
    { id: 'downloads', label: t('historico.aba.downloads'), badge: onTheWay },
    { id: 'execucoes', label: t('historico.aba.execucoes'), badge: inProgress },
  ]
  return (
    <div className="history">
      <PageHead
        title={t('historico.titulo')}
        subtitle={t(`historico.subtitulo.${tab}`)}
        actions={
          <Button variant="ghost" title={link} onClick={openPortal}>
            {t('historico.acao.portal')}
          </Button>
        }
      />
      <Tabs
        tabs={tabs}
        active={tab}
        label={t('historico.titulo')}
        onChange={(aba) => navigate(ROUTES.history, { aba })}
      >
        <div className="page">
          {tab === 'buscas' && <SearchesTab portalUrl={link} onOpenPortal={openPortal} />}
          {tab === 'downloads' && <DownloadsTab />}
          {tab === 'execucoes' && <JobsTab />}
        </div>
      </Tabs>
    </div>
  )
}
