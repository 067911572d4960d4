import { type Part, part } from '../shell/Part'
import { parseRoute, ROUTES } from '../shell/router'
import { loadViewerScreen } from './KeptViewer'

export type ScreenPath = (typeof ROUTES)[keyof typeof ROUTES]

/** The screen of each route. */
export const SCREENS: Record<ScreenPath, Part<object>> = {
  [ROUTES.dashboard]: part(async () => (await import('../dashboard')).DashboardView),
  [ROUTES.explore]: part(async () => (await import('../explore')).ExploreView),
  [ROUTES.dataset]: part(async () => (await import('../dataset')).DatasetView),
  [ROUTES.workspace]: part(async () => (await import('../workspace')).WorkspaceView),
  [ROUTES.viewer]: part(loadViewerScreen),
  [ROUTES.lab]: part(async () => (await import('../lab')).LabView),
  [ROUTES.playground]: part(async () => (await import('../playground')).PlaygroundView),
  [ROUTES.library]: part(async () => (await import('../library')).LibraryView),
  [ROUTES.models]: part(async () => (await import('../gallery')).ModelsView),
  [ROUTES.cohorts]: part(async () => (await import('../cohorts')).CohortsView),
  [ROUTES.results]: part(async () => (await import('../results')).ResultsView),
  [ROUTES.history]: part(async () => (await import('../history')).HistoryView),
  [ROUTES.settings]: part(async () => (await import('../settings')).SettingsView),
  [ROUTES.setup]: part(async () => (await import('../setup')).SetupView),
}

/** The dashboard for a path that leads nowhere. */
export function screenOf(path: string): ScreenPath {
  return Object.hasOwn(SCREENS, path) ? (path as ScreenPath) : ROUTES.dashboard
}

/** Loads the screens that nobody has opened yet, one whenever the window has nothing to do. */
export function loadOthersWhenIdle() {
  const next = Object.values(SCREENS).find((screen) => !screen.loaded())
  if (next) requestIdleCallback(() => next.load().then(loadOthersWhenIdle, () => {}))
}

// The first screen comes while the application is still starting. If it fails, its outlet tries again and tells.
SCREENS[screenOf(parseRoute(location.hash).path)].load().catch(() => {})
