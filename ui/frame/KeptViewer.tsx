import { useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { create } from 'zustand'
import { Boundary } from '../shell/Boundary'
import { navigate, ROUTES } from '../shell/router'
import type { ViewerView } from '../viewer'

let View: typeof ViewerView | null = null

/** Where the Viewer is drawn. It goes along when its place does, and comes back with the next one. */
const element = document.createElement('div')
element.className = 'contents'
element.hidden = true

const useDisplayed = create(() => false)

/** The Viewer itself. Stands beside everything that comes and goes, so that what is open in it outlives a screen. */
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

/**
 * Holds the Viewer while the workbench is there, hidden behind the other screens: taken out of the page, its tables
 * and texts would forget how far they were scrolled.
 */
export function ViewerPlace() {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    place.current?.append(element)
    return () => element.remove()
  }, [])
  return <div ref={place} className="contents" />
}

export async function loadViewerScreen() {
  View = (await import('../viewer')).ViewerView
  return ViewerScreen
}

/** The Viewer's screen only shows what stands in its place. */
function ViewerScreen() {
  useLayoutEffect(() => {
    show(true)
    return () => show(false)
  }, [])
  return null
}

function show(displayed: boolean) {
  element.hidden = !displayed
  useDisplayed.setState(displayed, true)
}
