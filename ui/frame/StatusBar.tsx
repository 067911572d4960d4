import { ORG } from '../../shared/constants'
import { useDownloads } from '../downloads'
import { titleOf } from '../runs/states'
import { useJobs } from '../runs/store'
import { fileSize } from '../shell/format'
import { openSettings } from '../shell/handover'
import { useI18n } from '../shell/i18n'
import { Dot } from '../shell/kit'
import { navigate, ROUTES } from '../shell/router'
import { useStore } from '../shell/store'

export function StatusBar() {
  const { t, tn } = useI18n()
  const open = useStore((state) => state.openDocs.length)
  const version = useStore((state) => state.appInfo?.version)
  return (
    <footer className="statusbar">
      <RStatus />
      <PortalSession />
      <Runs />
      <Downloads />
      <span className="spacer" />
      {open > 0 && <span>{tn('barra.abertos', open)}</span>}
      <span title={t('barra.credito.dica')}>{ORG}</span>
      <span>v{version ?? '—'}</span>
    </footer>
  )
}

function RStatus() {
  const { t } = useI18n()
  const r = useStore((state) => state.rInfo)
  return (
    <button type="button" title={r?.rscriptPath ?? t('barra.r.configurar')} onClick={() => openSettings('r')}>
      <Dot state={!r ? 'busy' : r.available ? 'ok' : 'err'} />
      {!r
        ? t('barra.r.procurando')
        : r.available
          ? t('barra.r.detectado', { versao: r.versionMajorMinor ?? '' })
          : t('barra.r.ausente')}
    </button>
  )
}

function PortalSession() {
  const { t } = useI18n()
  const auth = useStore((state) => state.auth)
  if (auth.state !== 'signed-in') return null
  const { offline, portalUrl } = auth.session
  return (
    <span title={t('barra.portal.dica', { portal: portalUrl })}>
      <Dot state={offline ? 'warn' : 'ok'} />
      {t(offline ? 'barra.sessao.offline' : 'barra.sessao.conectado')}
    </span>
  )
}

function Runs() {
  const { t } = useI18n()
  const jobs = useJobs((state) => state.jobs)
  const running = jobs.filter((job) => job.state === 'running')
  const queued = jobs.filter((job) => job.state === 'pending').length
  const [first] = running
  if (!first) return null
  const what =
    running.length === 1
      ? t('barra.execucao.uma', { script: titleOf(t, first), pct: Math.round(first.progress) })
      : t('barra.execucao.varias', { n: running.length })
  const text = queued > 0 ? `${what} · ${t('barra.execucao.fila', { n: queued })}` : what
  return (
    <button type="button" className="running" title={text} onClick={() => navigate(ROUTES.results)}>
      <Dot state="busy" />
      <span className="cut">{text}</span>
    </button>
  )
}

function Downloads() {
  const { tn } = useI18n()
  const downloads = useDownloads((state) => state.downloads)
  const active = downloads.filter((task) => task.state === 'downloading')
  if (active.length === 0) return null
  const received = active.reduce((sum, task) => sum + task.receivedBytes, 0)
  return (
    <button type="button" onClick={() => navigate(ROUTES.history, { aba: 'downloads' })}>
      <Dot state="busy" />
      {tn('barra.baixando', active.length)} · {fileSize(received)}
    </button>
  )
}
