import type { ComponentType } from 'react'
import { parseRoute, ROUTES } from '../shell/router'

export type ScreenPath = (typeof ROUTES)[keyof typeof ROUTES]

/** How to load the screen of each route. */
const SCREENS: Record<ScreenPath, () => Promise<ComponentType>> = {
  [ROUTES.dashboard]: async () => (await import('../dashboard')).DashboardView,
  [ROUTES.explore]: async () => (await import('../explore')).ExploreView,
  [ROUTES.dataset]: async () => (await import('../dataset')).DatasetView,
  [ROUTES.workspace]: async () => (await import('../workspace')).WorkspaceView,
  [ROUTES.viewer]: async () => (await import('../viewer')).ViewerView,
  [ROUTES.lab]: async () => (await import('../lab')).LabView,
  [ROUTES.playground]: async () => (await import('../playground')).PlaygroundView,
  [ROUTES.library]: async () => (await import('../library')).LibraryView,
  [ROUTES.models]: async () => (await import('../models')).ModelsView,
  [ROUTES.cohorts]: async () => (await import('../cohorts')).CohortsView,
  [ROUTES.results]: async () => (await import('../results')).ResultsView,
  [ROUTES.history]: async () => (await import('../history')).HistoryView,
  [ROUTES.settings]: async () => (await import('../settings')).SettingsView,
  [ROUTES.setup]: async () => (await import('../setup')).SetupView,
}

const loaded = new Map<ScreenPath, ComponentType>()

/** The dashboard for a path that leads nowhere. */
export function screenOf(path: string): ScreenPath {
  return Object.hasOwn(SCREENS, path) ? (path as ScreenPath) : ROUTES.dashboard
}

/** Undefined until the screen has been loaded. */
export function loadedScreen(path: ScreenPath): ComponentType | undefined {
  return loaded.get(path)
}

export async function loadScreen(path: ScreenPath): Promise<void> {
  if (!loaded.has(path)) loaded.set(path, await SCREENS[path]())
}

/** Loads the screens that nobody has opened yet, one whenever the window has nothing to do. */
export function loadOthersWhenIdle() {
  const next = (Object.keys(SCREENS) as ScreenPath[]).find((path) => !loaded.has(path))
  if (next) requestIdleCallback(() => loadScreen(next).then(loadOthersWhenIdle, () => {}))
}

// The first screen comes while the application is still starting. If it fails, its outlet tries again and tells.
loadScreen(screenOf(parseRoute(location.hash).path)).catch(() => {})
