import {
  BODY_CONTEXT,
  camGirar,
  camOrtonormalizar,
  createGpuCanvas,
  followPose,
  GpuFailure,
  type GpuCanvasState as Motor,
} from '../gpu'
import { onReducedMotion, type Painter, type Stage } from '../kit'
import { createMeshDrawing, mvpOf } from './drawing'
import { vertexAt } from './pick'
import { createSoftwareDrawing } from './software'
import { fitUnlessMoved, type SurfaceState, type SurfaceView } from './state'

/** Radians a picture, while it turns by itself. */
const PASSO_ROTACAO_AUTO = 0.011

/** What the picture is made of. */
const PAINTED = [
  'malha',
  'sobreposicao',
  'mapaCor',
  'limInf',
  'limSup',
  'inverter',
  'arame',
  'especular',
  'opacidade',
  'referencia',
  'mostrarReferencia',
  'girandoAuto',
] as const satisfies (keyof SurfaceState)[]

/** Keeps the surface drawn in `element`, by the graphics card or without it, and follows the pointer over it. */
export function mountStage(view: SurfaceView, element: HTMLElement, displayed: boolean): Stage {
  let software: Painter | null = null
  const leaveSoftware = () => {
    software?.stop()
    software = null
  }
  const request = () => {
    canvas.request()
    software?.request()
  }
  /** With each picture, so that it rests while nobody sees it. */
  const turn = () => {
    if (!view.getState().girandoAuto) return
    view.camera.basis = camOrtonormalizar(camGirar(view.camera.basis, 1, -PASSO_ROTACAO_AUTO))
    request()
  }

  const canvas = createGpuCanvas(element, {
    attributes: BODY_CONTEXT,
    setUp(gl) {
      const isMoving = () => hands.isMoving() || view.getState().girandoAuto
      const drawing = createMeshDrawing(gl, view, isMoving)
      leaveSoftware()
      view.setState({ motor: 'gpu', avisoMotor: null, detalheMotor: '' })
      return {
        ...drawing,
        draw() {
          turn()
          drawing.draw()
        },
      }
    },
    onState(state) {
      if (state.state === 'ready' || state.state === 'resting') return
      software ??= createSoftwareDrawing(view, element, turn)
      view.setState({
        motor: 'canvas',
        ...(software ? told(state) : { avisoMotor: 'superficie.motor.sem_desenho' }),
      })
    },
  })
  canvas.show(displayed)
  const hands = followPose(view, element, { request, onResize: () => fitUnlessMoved(view) })
  const unsubscribe = view.subscribe((state, before) => {
    if (PAINTED.some((key) => state[key] !== before[key])) request()
  })
  const stopFollowing = onReducedMotion(() => view.setState({ girandoAuto: false }))
  const stopReading = readUnderPointer(view, element)
  return {
    show: canvas.show,
    retry: canvas.retry,
    end() {
      unsubscribe()
      stopFollowing()
      stopReading()
      hands.end()
      canvas.end()
      leaveSoftware()
    },
  }
}

function told(state: Motor): Partial<SurfaceState> {
  if (state.state !== 'failed') return { avisoMotor: 'superficie.motor.contexto_perdido', detalheMotor: '' }
  const { error } = state
  if (!(error instanceof GpuFailure))
    return { avisoMotor: 'superficie.gpu.programa', detalheMotor: String(error) }
  const { refused, log } = error
  return {
    avisoMotor: refused === 'sem_webgl2' ? 'superficie.motor.sem_webgl2' : `superficie.gpu.${refused}`,
    detalheMotor: log,
  }
}

/** So long does the pointer stay where somebody reads, and shorter where it only passes. */
const REST_MS = 250

/**
 * Tells the vertex under the pointer, once a display frame. When the pointer leaves, the one stays at which it rested
 * last: it can be copied by a button beside the picture, and others lie on the way there.
 */
function readUnderPointer(view: SurfaceView, element: HTMLElement): () => void {
  const listening = new AbortController()
  let frame = 0
  let place = { x: 0, y: 0 }
  let rested: number | null = null
  /** When the pointer came upon the vertex that is told. */
  let since = 0
  const hasRested = () => performance.now() - since >= REST_MS
  const read = () => {
    frame = 0
    const { malha, verticeSel } = view.getState()
    const mvp = mvpOf(view)
    if (!malha || !mvp || view.viewport.getState().arrastando) return
    const { largura, altura } = view.area
    const vertex = vertexAt(malha, mvp, (2 * place.x) / largura - 1, 1 - (2 * place.y) / altura)
    if (vertex === null || vertex === verticeSel) return
    if (hasRested()) rested = verticeSel
    since = performance.now()
    view.setState({ verticeSel: vertex })
  }
  const move = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = element.getBoundingClientRect()
    place = { x: clientX - left, y: clientY - top }
    frame ||= requestAnimationFrame(read)
  }
  const leave = () => {
    cancelAnimationFrame(frame)
    frame = 0
    if (rested !== null && !hasRested()) view.setState({ verticeSel: rested })
  }
  element.addEventListener('mousemove', move, listening)
  element.addEventListener('mouseleave', leave, listening)
  return () => {
    listening.abort()
    cancelAnimationFrame(frame)
  }
}
