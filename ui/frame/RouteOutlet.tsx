import { useEffect } from 'react'
import { Boundary } from '../shell/Boundary'
import { ShowPart } from '../shell/Part'
import { navigate, ROUTES } from '../shell/router'
import { loadOthersWhenIdle, SCREENS, screenOf } from './screens'

/** The screen of a route, loaded when it is first opened. */
export function RouteOutlet({ path }: { path: string }) {
  const screen = screenOf(path)
  useEffect(loadOthersWhenIdle, [])
  return (
    <Boundary key={screen} onClose={screen === ROUTES.dashboard ? undefined : toDashboard}>
      <ShowPart part={SCREENS[screen]} props={{}} />
    </Boundary>
  )
}

function toDashboard() {
  navigate(ROUTES.dashboard)
}
