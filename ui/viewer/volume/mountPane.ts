import { getColormap } from '../../shell'
import {
  aplicarTransformacao,
  createLayer,
  createPainter,
  isPan,
  type Paint,
  type Plane,
  sliceToImageData,
  withStartingTurn,
} from '../kit'
import { handleSliceStep, pick } from '../planes/crosshair'
import { pontoNoPlano } from '../planes/press'
import { sliceOf } from '../planes/slices'
import { geometryOf, type VolumeState, type VolumeView } from '../planes/view'
import { marcarManual, reportarBox } from './fit'
import { LAYERS } from './places'
import { acaoPrimaria, actionOf, pressAtCrosshair } from './primary'

const SLICE_KEYS: Record<string, number> = {
  ArrowUp: 1,
  ArrowRight: 1,
  ArrowDown: -1,
  ArrowLeft: -1,
  PageUp: 10,
  PageDown: -10,
}

/** Paints a plane into the pane's canvas and follows the pointer and the keys over it. Answers how to stop. */
export function mountPane(view: VolumeView, plane: Plane, element: HTMLElement): () => void {
  const layers = LAYERS.map((layer) => layer({ view, plane, repaint: () => painter.request() }))
  const paint = paintingOf(view, plane, layers)
  const canvas = element.querySelector('canvas')!
  // Opaque from the start, which spares the browser blending it with what lies below.
  canvas.getContext('2d', { alpha: false })
  const painter = createPainter(canvas, (context, width, height) => {
    reportarBox(view, plane, width, height)
    paint(context, width, height)
  })
  view.panes[plane] = { element, paint }
  const unsubscribe = [
    view.subscribe((state, before) => {
      if (PAINTED.some((key) => state[key] !== before[key])) painter.request()
    }),
    view.viewports[plane].subscribe(({ viewport }, before) => {
      if (viewport !== before.viewport) painter.request()
    }),
    followPointer(view, plane, element),
  ]
  return () => {
    for (const stop of unsubscribe) stop()
    for (const layer of layers) layer.end?.()
    painter.stop()
    delete view.panes[plane]
  }
}

/** What a plane's picture is made of. */
const PAINTED = [
  'position',
  'frame',
  'window',
  'colormap',
  'interpolate',
  'showCrosshair',
  'projection',
  'wholeVolume',
  'slabMm',
] as const satisfies (keyof VolumeState)[]

function paintingOf(view: VolumeView, plane: Plane, layers: ReturnType<(typeof LAYERS)[number]>[]): Paint {
  const picture = createLayer()
  return (context, width, height) => {
    const { position, window, colormap, interpolate } = view.getState()
    const { low, high } = window
    const geom = geometryOf(view, plane, position)
    const { unitsW, unitsH } = geom
    const slice = sliceOf(view)(plane)
    picture.show(`${slice.key} ${low} ${high} ${colormap}`, (last) =>
      sliceToImageData(slice.data, geom.width, geom.height, low, high, getColormap(colormap), false, last),
    )

    context.fillStyle = '#000'
    context.fillRect(0, 0, width, height)
    const seen = withStartingTurn(view.viewports[plane].getState().viewport, geom.turn)
    context.save()
    aplicarTransformacao(context, seen, width, height)
    context.imageSmoothingEnabled = interpolate
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture.canvas, -unitsW / 2, -unitsH / 2, unitsW, unitsH)
    for (const layer of layers) {
      context.save()
      layer.paint(context, { geom, screenPixel: 1 / seen.zoom })
      context.restore()
    }
    context.restore()
  }
}

function followPointer(view: VolumeView, plane: Plane, element: HTMLElement): () => void {
  const viewport = view.viewports[plane]
  let moved: 'pan' | 'janela' | null = null
  /** A tool got one of the last clicks: two quick ones of its own are no double click. */
  let toolClicked = false

  const showCursor = () => {
    element.style.cursor =
      moved === 'pan' ? 'grabbing' : moved === 'janela' ? 'ew-resize' : actionOf(view).cursor
  }
  const activate = () => {
    if (view.getState().activePlane !== plane) view.setState({ activePlane: plane })
  }
  /** The pointer only passes over, in a drag that began elsewhere. */
  const isForeign = (event: MouseEvent) => event.buttons !== 0 && !viewport.getState().arrastando
  const hover = (event: MouseEvent | null) => {
    if (moved) return
    const at = event && pontoNoPlano(view, plane, event.clientX, event.clientY)
    const before = view.getState().hover
    if (at?.plane === before?.plane && at?.column === before?.column && at?.row === before?.row) return
    view.setState({ hover: at })
  }

  const listening = new AbortController()
  const on = <K extends keyof HTMLElementEventMap>(
    type: K,
    listener: (event: HTMLElementEventMap[K]) => void,
  ) => element.addEventListener(type, listener, { signal: listening.signal, passive: false })

  on('mousedown', (event) => {
    activate()
    const pans = isPan(event) && !(event.button === 0 && actionOf(view).takesModifiers?.(view))
    viewport.getState().onMouseDown(event, pans)
    if (pans) {
      marcarManual(view, plane)
      moved = 'pan'
    } else if (event.button === 2) moved = 'janela'
    else if (event.button === 0) {
      toolClicked = (toolClicked && event.detail > 1) || actionOf(view) !== pick
      acaoPrimaria(view, plane, event.clientX, event.clientY)
    }
    showCursor()
  })
  on('focus', activate)
  on('mousemove', (event) => {
    if (isForeign(event)) return
    activate()
    hover(event)
    showCursor()
  })
  on('mouseleave', () => hover(null))
  on('wheel', (event) => {
    marcarManual(view, plane)
    viewport.getState().onWheel(event)
  })
  on('dblclick', () => {
    if (!toolClicked) handleToggleSingle(view, plane)
  })
  on('contextmenu', (event) => event.preventDefault())
  on('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return
    if (event.key === 'Enter') return pressAtCrosshair(view, plane)
    const step = SLICE_KEYS[event.key]
    if (!step) return
    event.preventDefault()
    handleSliceStep(view, plane, step)
  })
  const unsubscribe = viewport.subscribe(({ arrastando }, before) => {
    if (arrastando || !before.arrastando) return
    moved = null
    showCursor()
  })
  return () => {
    listening.abort()
    unsubscribe()
    viewport.release()
    if (view.getState().hover?.plane === plane) view.setState({ hover: null })
  }
}

/** Between all planes and this one alone. */
function handleToggleSingle(view: VolumeView, plane: Plane) {
  view.setState(({ mode }) => ({ mode: mode === 'ortho' ? plane : 'ortho' }))
}
