import { createSurface, GpuFailure, type SurfaceState } from '../gpu'
import { createTractDrawing } from './drawing'
import { fitUnlessMoved, type TractState, type TractView } from './state'

/** From the last movement until the picture is completed. */
const ESPERA_REFINO = 170

/** What the picture is made of. */
const PAINTED = [
  'buffers',
  'modoCor',
  'mapaCor',
  'espessura',
  'halo',
  'forcaHalo',
  'iluminar',
  'selecao',
  'mostrarContexto',
] as const satisfies (keyof TractState)[]

export interface Stage {
  show(displayed: boolean): void
  retry(): void
  end(): void
}

/** Keeps the streamlines drawn in `element`, and follows the pointer over it. */
export function mountStage(view: TractView, element: HTMLElement, displayed: boolean): Stage {
  let rest = 0
  const moved = () => {
    clearTimeout(rest)
    rest = window.setTimeout(() => {
      rest = 0
      surface.request()
    }, ESPERA_REFINO)
    surface.request()
  }
  const surface = createSurface(element, {
    attributes: {
      alpha: false,
      depth: true,
      // It is drawn on demand only, and what was shown must stay.
      preserveDrawingBuffer: true,
      powerPreference: 'high-performance',
    },
    setUp(gl) {
      const drawing = createTractDrawing(gl, view, {
        isMoving: () => rest !== 0,
        onBusy: (busy) => element.setAttribute('aria-busy', String(busy)),
      })
      const { motor } = drawing.resources
      view.drawing = drawing
      const avisoMotor = motor === 'fita-halo' ? null : 'tratos.motor.caiu'
      view.setState({ motor, avisoMotor, detalheMotor: null })
      return drawing
    },
    onState(state) {
      if (state.state !== 'ready') view.drawing = null
      view.setState(told(state))
    },
  })
  view.request = surface.request
  view.moved = moved
  surface.show(displayed)

  const observer = new ResizeObserver(([entry]) => {
    const { width, height } = entry!.contentRect
    view.area = { largura: width, altura: height }
    fitUnlessMoved(view)
    surface.request()
  })
  // Of all boxes only this one also tells when the window moves to a display of other pixels.
  observer.observe(element, { box: 'device-pixel-content-box' })

  const unsubscribe = [
    view.subscribe((state, before) => {
      if (PAINTED.some((key) => state[key] !== before[key])) surface.request()
    }),
    view.viewport.subscribe(({ viewport }, before) => {
      if (viewport === before.viewport) return
      // It also fits itself, and then is drawn whole at once.
      if (view.interagiu) moved()
      else surface.request()
    }),
    followPointer(view, element),
  ]
  return {
    show: surface.show,
    retry: surface.retry,
    end() {
      for (const stop of unsubscribe) stop()
      observer.disconnect()
      clearTimeout(rest)
      surface.end()
      view.viewport.release()
      view.drawing = null
      view.request = view.moved = () => {}
    },
  }
}

function told(state: SurfaceState): Partial<TractState> {
  if (state.state === 'lost') return { avisoMotor: 'tratos.motor.contexto_perdido', detalheMotor: null }
  if (state.state !== 'failed') return {}
  const { error } = state
  const refused = error instanceof GpuFailure ? error.refused : null
  if (refused === 'sem_webgl2') {
    return { motor: 'sem-webgl', avisoMotor: 'tratos.motor.sem_webgl2', detalheMotor: null }
  }
  const detalheMotor = (error instanceof GpuFailure ? error.log : String(error)) || `tratos.gpu.${refused}`
  if (refused === 'buffer' || refused === 'objeto_vertices') {
    return { avisoMotor: 'tratos.motor.sem_memoria', detalheMotor }
  }
  return { motor: 'sem-webgl', avisoMotor: 'tratos.motor.sem_programa', detalheMotor }
}

/** The left button turns; with Shift or Alt, like the middle one, it moves; the wheel enlarges at the pointer. */
function followPointer(view: TractView, element: HTMLElement): () => void {
  const listening = new AbortController()
  const { signal } = listening
  const { onMouseDown, onWheel } = view.viewport.getState()
  const press = (event: MouseEvent) => {
    view.interagiu = true
    onMouseDown(event)
  }
  const wheel = (event: WheelEvent) => {
    view.interagiu = true
    onWheel(event)
  }
  element.addEventListener('mousedown', press, { signal })
  element.addEventListener('wheel', wheel, { signal, passive: false })
  element.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
  return () => listening.abort()
}
