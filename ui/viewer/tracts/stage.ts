/*
 * Ties a GPU canvas in an element to the view. State changes and the pointer ask for frames, while
 * the canvas reports its condition back as motor and warnings in the state. `view.drawing` is set
 * when a context is set up and emptied whenever the canvas is not ready or the stage ends.
 */
import { BODY_CONTEXT, createGpuCanvas, followPose, type GpuCanvasState, GpuFailure } from '../gpu'
import type { Stage } from '../kit'
import { createTractDrawing } from './drawing'
import { fitUnlessMoved, type TractState, type TractView } from './state'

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

/** Keeps the streamlines drawn in `element`, and follows the pointer over it. */
export function mountStage(view: TractView, element: HTMLElement, displayed: boolean): Stage {
  const canvas = createGpuCanvas(element, {
    attributes: BODY_CONTEXT,
    setUp(gl) {
      const drawing = createTractDrawing(gl, view, {
        // `hands` is assigned further down, so it is reached through a function. Calling this
        // before followPose has returned would throw.
        isMoving: () => hands.isMoving(),
        onBusy: (busy) => element.setAttribute('aria-busy', String(busy)),
        request: () => canvas.request(),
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
  canvas.show(displayed)
  const hands = followPose(view, element, {
    request: canvas.request,
    onResize: () => fitUnlessMoved(view),
  })
  const unsubscribe = view.subscribe((state, before) => {
    // Values are compared by identity. Warnings and other keys outside the list cost no frame.
    if (PAINTED.some((key) => state[key] !== before[key])) canvas.request()
  })
  return {
    show: canvas.show,
    retry: canvas.retry,
    end() {
      // Goes first, so that no state change asks an ended canvas for a frame.
      unsubscribe()
      hands.end()
      canvas.end()
      view.drawing = null
    },
  }
}

/**
 * States other than lost and failed change nothing, so what setUp wrote stays.
 */
function told(state: GpuCanvasState): Partial<TractState> {
  if (state.state === 'lost') return { avisoMotor: 'tratos.motor.contexto_perdido', detalheMotor: null }
  if (state.state !== 'failed') return {}
  const { error } = state
  const refused = error instanceof GpuFailure ? error.refused : null
  if (refused === 'sem_webgl2' || refused === 'interrompido') {
    return { motor: 'sem-webgl', avisoMotor: `tratos.motor.${refused}`, detalheMotor: null }
  }
  // An empty log falls through to the key of the refusal.
  const detalheMotor = (error instanceof GpuFailure ? error.log : String(error)) || `tratos.gpu.${refused}`
  // These are the names that criarGeometria gives to exigir. The program itself was accepted by
  // then, so `motor` stays as it is.
  if (refused === 'buffer' || refused === 'objeto_vertices') {
    return { avisoMotor: 'tratos.motor.sem_memoria', detalheMotor }
  }
  return { motor: 'sem-webgl', avisoMotor: 'tratos.motor.sem_programa', detalheMotor }
}
