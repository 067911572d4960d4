import { useEffect } from 'react'
import { ShowPart } from '../shell/Part'
import { loadOthersWhenIdle, SCREENS, screenOf } from './screens'

/** The screen of a route, loaded when it is first opened. */
export function RouteOutlet({ path }: { path: string }) {
  const screen = screenOf(path)
  useEffect(loadOthersWhenIdle, [])
  return <ShowPart key={screen} part={SCREENS[screen]} props={{}} />
}
