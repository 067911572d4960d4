import {
  type ReactNode,
  type RefCallback,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react'
import { classes } from '../../shell'
import type { ViewportStore } from './useViewport'
import './controls.css'

/** What draws in a scene, for as long as that stands there. */
export interface Stage {
  show(displayed: boolean): void
  retry(): void
  end(): void
}

interface SceneProps<View> {
  view: View
  mountStage(view: View, element: HTMLElement, displayed: boolean): Stage
  /** Gets what was mounted. */
  stage: RefObject<Stage | null>
  displayed: boolean
  /** Over the picture. */
  children: ReactNode
}

/** A body to turn. */
export function Scene<View extends { viewport: ViewportStore }>({
  view,
  mountStage,
  stage,
  displayed,
  children,
}: SceneProps<View>) {
  const first = useRef(displayed)
  const mount: RefCallback<HTMLElement> = useCallback(
    (element) => {
      if (!element) return
      const mounted = mountStage(view, element, first.current)
      stage.current = mounted
      return () => {
        mounted.end()
        stage.current = null
      }
    },
    [view, mountStage, stage],
  )
  useEffect(() => {
    first.current = displayed
    stage.current?.show(displayed)
  }, [displayed, stage])
  const [dragging, setDragging] = useState(false)
  useEffect(() => view.viewport.subscribe(({ arrastando }) => setDragging(arrastando)), [view])
  return (
    <div ref={mount} className={classes('scene', dragging && 'dragged')}>
      {children}
    </div>
  )
}
