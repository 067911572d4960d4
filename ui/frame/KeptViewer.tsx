import { useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { create } from 'zustand'
import { part, ShowPart } from '../shell/Part'

const VIEWER = part(async () => (await import('../viewer')).ViewerView)

/** Where the Viewer is drawn. It goes along when the element moves into its screen and out again. */
const element = document.createElement('div')
element.className = 'contents'

const useDisplayed = create(() => false)

/** The Viewer's screen: takes the Viewer in. */
export function ViewerScreen() {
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

/** The Viewer itself. Stands beside everything that comes and goes, so that unsaved work in it outlives a screen. */
export function KeptViewer() {
  const displayed = useDisplayed()
  if (!displayed && !VIEWER.loaded()) return null
  return createPortal(<ShowPart part={VIEWER} props={{ displayed }} />, element)
}
