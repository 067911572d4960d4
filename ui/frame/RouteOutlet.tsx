import type { ComponentType } from 'react'
import { CohortsView } from '../cohorts'
import { DashboardView } from '../dashboard'
import { DatasetView } from '../dataset'
import { ExploreView } from '../explore'
import { HistoryView } from '../history'
import { LabView } from '../lab'
import { LibraryView } from '../library'
import { ModelsView } from '../models'
import { PlaygroundView } from '../playground'
import { ResultsView } from '../results'
import { SettingsView } from '../settings'
import { SetupView } from '../setup'
import { ROUTES } from '../shell/router'
import { ViewerView } from '../viewer'
import { WorkspaceView } from '../workspace'

const VIEWS: Record<string, ComponentType> = {
  [ROUTES.dashboard]: DashboardView,
  [ROUTES.explore]: ExploreView,
  [ROUTES.dataset]: DatasetView,
  [ROUTES.workspace]: WorkspaceView,
  [ROUTES.viewer]: ViewerView,
  [ROUTES.lab]: LabView,
  [ROUTES.playground]: PlaygroundView,
  [ROUTES.library]: LibraryView,
  [ROUTES.models]: ModelsView,
  [ROUTES.cohorts]: CohortsView,
  [ROUTES.results]: ResultsView,
  [ROUTES.history]: HistoryView,
  [ROUTES.settings]: SettingsView,
  [ROUTES.setup]: SetupView,
}

/** The screen of a route; the dashboard for a path that leads nowhere. */
export function RouteOutlet({ path }: { path: string }) {
  const View = Object.hasOwn(VIEWS, path) ? VIEWS[path]! : DashboardView
  return <View />
}
