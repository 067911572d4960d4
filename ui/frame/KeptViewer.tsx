import { useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { create } from 'zustand'
import { Boundary } from '../shell/Boundary'
import { navigate, ROUTES } from '../shell/router'
import type { ViewerView } from '../viewer'

let View: typeof ViewerView | null = null

/** Where the Viewer is drawn. It goes along when the element moves into its screen and out again. */
const element = document.createElement('div')
element.className = 'contents'

const useDisplayed = create(() => false)

/** The Viewer itself. Stands beside everything that comes and goes, so that unsaved work in it outlives a screen. */
export function KeptViewer() {
  const displayed = useDisplayed()
  return (
    View &&
    createPortal(
      <Boundary onClose={() => navigate(ROUTES.dashboard)}>
        <View displayed={displayed} />
      </Boundary>,
      element,
    )
  )
}

export async function loadViewerScreen() {
  View = (await import('../viewer')).ViewerView
  return ViewerScreen
}

/** The Viewer's screen only takes the Viewer in. */
function ViewerScreen() {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    place.current?.append(element)
    useDisplayed.setState(true, true)
    return () => {
      element.remove()
      useDisplayed.setState(false, true)
    }
  }, [])
  return <div ref={place} className="contents" />
}
