import { Fragment } from 'react'
import { useDownloads } from '../downloads'
import { isInProgress } from '../runs/states'
import { useJobs } from '../runs/store'
import { useI18n } from '../shell/i18n'
import { Icon } from '../shell/kit'
import { navigate, ROUTES, useRoute } from '../shell/router'
import { useStore } from '../shell/store'

const ENTRIES = [
  { route: 'dashboard', icon: '🏠', chave: 'painel', group: 'acervo' },
  { route: 'explore', icon: '🔎', chave: 'explorar', group: 'acervo' },
  { route: 'workspace', icon: '🗂️', chave: 'dados', group: 'trabalho' },
  { route: 'viewer', icon: '🧠', chave: 'visualizador', group: 'trabalho' },
  { route: 'lab', icon: '⚗️', chave: 'laboratorio', group: 'analise' },
  { route: 'playground', icon: '🧪', chave: 'playground', group: 'analise' },
  { route: 'library', icon: '📚', chave: 'biblioteca', group: 'analise' },
  { route: 'models', icon: '🤖', chave: 'modelos', group: 'analise' },
  { route: 'results', icon: '📈', chave: 'resultados', group: 'analise' },
  { route: 'history', icon: '🕘', chave: 'historico', group: 'sistema' },
  { route: 'settings', icon: '⚙️', chave: 'configuracoes', group: 'sistema' },
] as const

export function Rail() {
  const { t } = useI18n()
  const { path } = useRoute()
  const expanded = useStore((state) => state.railExpanded)
  const toggleRail = useStore((state) => state.toggleRail)
  const waiting: Record<string, number> = {
    results: useJobs(({ jobs }) => jobs.filter(isInProgress).length),
    history: useDownloads(
      ({ downloads }) =>
        downloads.filter(({ state }) => state === 'downloading' || state === 'queued').length,
    ),
  }
  const shown = path === ROUTES.dataset ? ROUTES.explore : path

  return (
    <nav className="rail" aria-label={t('trilho.nome')}>
      {ENTRIES.map(({ route, icon, chave, group }, i) => (
        <Fragment key={route}>
          {i > 0 && ENTRIES[i - 1]!.group !== group && <hr />}
          {/* A real link would show its address over the status bar whenever the pointer passes. */}
          {/* biome-ignore lint/a11y/useSemanticElements: see above */}
          <button
            type="button"
            role="link"
            className={shown === ROUTES[route] ? 'active' : undefined}
            aria-current={shown === ROUTES[route] ? 'page' : undefined}
            title={t(`trilho.${chave}.dica`)}
            onClick={() => navigate(ROUTES[route])}
          >
            <Icon>{icon}</Icon>
            <span>{t(`trilho.${chave}`)}</span>
            {waiting[route] ? <span className="count">{waiting[route]}</span> : null}
          </button>
        </Fragment>
      ))}
      <span className="spacer" />
      <hr />
      <button
        type="button"
        onClick={toggleRail}
        aria-expanded={expanded}
        title={t(expanded ? 'trilho.recolher.dica' : 'trilho.expandir.dica')}
      >
        <Icon>{expanded ? '⟨' : '⟩'}</Icon>
        <span>{t('trilho.recolher')}</span>
      </button>
    </nav>
  )
}
