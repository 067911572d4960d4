/*
 * Puts the dashboard together and asks the public repository for its featured datasets and its
 * totals. useRepository keeps these as two separate readings, so the cards can show before the
 * totals arrive. The button of the heading and the retry of Featured share one reload, which asks
 * for both again. The other sections get their data from stores on their own.
 */
import { useEffect, useState } from 'react'
import type { RepositoryStats } from '../../shared/openneuro'
import { useJobs } from '../runs'
import { api, IconButton, number, PageHead, unwrap, useI18n, useReading, useStore } from '../shell'
import { BlocoIA } from './BlocoIA'
import { Environment } from './Environment'
import { FEATURED_COUNT, Featured } from './Featured'
import { LatestDownloads, LatestRuns, SuggestedCards } from './Latest'
import { QuickSearch } from './QuickSearch'
import { Shortcuts } from './Shortcuts'
import { firstName } from './summary'
import './dashboard.css'

/** The first screen of the day: what the workbench can do now, what ran, what arrived, and where to go on. */
export function DashboardView() {
  const { t } = useI18n()
  const auth = useStore((state) => state.auth)
  // False unless someone is signed in; that or an empty first name gives way to the general word
  // in the title.
  const name = auth.state === 'signed-in' && firstName(auth.session.user.name)
  const { totals, featured, reload } = useRepository()
  return (
    <div className="dashboard">
      <PageHead
        title={t('painel.cabecalho.titulo', { nome: name || t('painel.cabecalho.pesquisador') })}
        subtitle={t('painel.cabecalho.subtitulo')}
        actions={
          <IconButton title={t('painel.cabecalho.atualizar')} onClick={reload}>
            ⟳
          </IconButton>
        }
      />
      <QuickSearch />
      <Figures totals={totals} />
      <div className="two">
        <Environment />
        <BlocoIA />
      </div>
      <Featured featured={featured} onRetry={reload} />
      <div className="three">
        <LatestRuns />
        <LatestDownloads />
        <SuggestedCards />
      </div>
      <Shortcuts />
    </div>
  )
}

/** What the public repository tells of itself. The totals may take half a minute, so that nothing waits for them. */
function useRepository() {
  const [featured, readFeatured] = useReading('featured', () =>
    api.neuro.search({ sort: 'activity', first: FEATURED_COUNT }).then((answer) => unwrap(answer).nodes),
  )
  const [totals, setTotals] = useState<RepositoryStats | null>(null)
  // The number itself is never shown; raising it only makes the effect run again.
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    // Each run of the effect has its own flag, which the cleanup lowers. A late answer to an
    // earlier attempt, or one after the screen was left, is then dropped instead of replacing a
    // newer one.
    let wanted = true
    const keep = (answer: RepositoryStats | null) => wanted && setTotals(answer)
    // A failure is kept as null, and Figures then shows its default texts in place of numbers.
    api.neuro.stats().then(keep, () => keep(null))
    return () => {
      wanted = false
    }
  }, [attempt])
  // The totals aren't cleared here, so the old ones stay in view until the new answer comes.
  const reload = () => {
    readFeatured()
    setAttempt((count) => count + 1)
  }
  return { totals, featured, reload }
}

function Figures({ totals }: { totals: RepositoryStats | null }) {
  const { t } = useI18n()
  const scripts = useStore((state) => state.scripts.length)
  // Counting inside the selector yields a plain number, so progress of a running job doesn't
  // redraw the figures; only a changed count does.
  const succeeded = useJobs(({ jobs }) => jobs.filter(({ state }) => state === 'succeeded').length)
  const open = useStore((state) => state.openDocs.length)
  const { datasets, participants } = totals ?? {}
  // The loose comparison catches both totals that haven't come and a single figure that is
  // missing, while a real 0 is shown as a number. The keys stay literal through "as const", as
  // they form the translation keys below.
  const figures = [
    ['datasets', datasets == null ? t('painel.stats.datasets_padrao') : number(datasets)],
    ['sujeitos', participants == null ? t('painel.stats.sujeitos_padrao') : number(participants)],
    ['scripts', number(scripts)],
    ['execucoes', number(succeeded)],
    ['arquivos', number(open)],
  ] as const
  return (
    <div className="band">
      {figures.map(([key, value]) => (
        <div key={key} className="figure">
          <b>{value}</b>
          <span>{t(`painel.stats.${key}`)}</span>
        </div>
      ))}
    </div>
  )
}
