/*
 * Ties one view's stores to a canvas on the page. A new frame is prepared into textures' data,
 * after which the canvas is created once and then reused; changes of labels, size, camera or
 * painted settings ask for another picture. While something moves, and shortly after, the drawing
 * is told so and may be coarse. Everything started here is stopped by `end`, while the view's
 * store lives on.
 */
import { createGpuCanvas, type GpuCanvas } from '../gpu'
import { onReducedMotion } from '../kit'
import type { VolumeView } from '../planes/view'
import { editorOf } from '../segmentation/state'
import { createDrawing, PAINTED } from './drawing'
import { followGestures } from './gestures'
import { sondarCapacidade } from './resources'
import { solidOf } from './state'
import { LIMITE_BYTES_TEXTURA, prepararVolume, resampleLabels } from './volume'

/** What remains after the last movement until the picture is drawn whole. */
const ESPERA_REFINO = 170

export interface Stage {
  retry(): void
  end(): void
}

/** Keeps the volume prepared and drawn in `element`, and follows the pointer over it. */
export function mountStage(view: VolumeView, element: HTMLElement): Stage {
  const solid = solidOf(view)
  const editor = editorOf(view)
  // One object shared with the drawing and the gestures and changed in place; replacing it would
  // leave them with the old size.
  const size = { largura: 0, altura: 0 }
  /** Another number for each content that the card doesn't have yet. */
  const versions = { volume: 0, labels: 0 }
  // Null until a first preparation succeeds; until then requests for a picture do nothing.
  let canvas: GpuCanvas | null = null
  let refinement = 0
  let preparation = 0

  const isTurning = () => solid.getState().girandoAuto
  const request = () => canvas?.request()
  // A running timer is what counts as moving. Each call starts the wait again, and the number
  // returns to 0 before the request, so that this last picture is drawn as one at rest.
  const marcarInteracao = () => {
    clearTimeout(refinement)
    refinement = window.setTimeout(() => {
      refinement = 0
      request()
    }, ESPERA_REFINO)
  }

  const prepare = () => {
    // Of several frames in quick succession only the last is prepared.
    clearTimeout(preparation)
    const { ok, motivo, ladoMaximo } = sondarCapacidade()
    if (!ok) {
      solid.setState({ erroPreparo: motivo })
      return
    }
    // The page first shows that it is at work.
    preparation = window.setTimeout(() => {
      const { frame } = view.getState()
      const { dims, header, stats } = view.volume
      const count = dims[0] * dims[1] * dims[2]
      // Dimensions of 100, 100 and 50 need 500000 values; with fewer, preparation would read past
      // the end.
      if (frame.data.length < count) {
        solid.setState({ preparado: null, erroPreparo: 'volume3d.erro.dados_incompletos' })
        return
      }
      try {
        const preparado = prepararVolume(
          frame.data,
          dims,
          [header.pixDims[0], header.pixDims[1], header.pixDims[2]],
          stats,
          editor.getState().estado?.rotulos ?? null,
          header.orientation,
          ladoMaximo,
          2 * count <= LIMITE_BYTES_TEXTURA,
          solid.getState().preparado ?? undefined,
        )
        // Counted up before the store changes, because its subscribers may ask for a picture at
        // once.
        versions.volume++
        versions.labels++
        solid.setState(({ version }) => ({ preparado, version: version + 1, erroPreparo: null }))
      } catch (error) {
        console.error(error)
        solid.setState({ preparado: null, erroPreparo: 'volume3d.erro.preparo' })
        return
      }
      canvas ??= createGpuCanvas(element, {
        attributes: ATTRIBUTES,
        setUp: (gl) =>
          createDrawing(gl, view, {
            size,
            versions,
            isTurning,
            isMoving: () => refinement !== 0,
            request,
          }),
        onState: (motor) => solid.setState({ motor }),
      })
      canvas.show(view.getState().displayed)
    })
  }

  const relabel = () => {
    const { preparado } = solid.getState()
    // Nothing to update yet: preparation reads the labels itself.
    if (!preparado) return
    const { dims, header } = view.volume
    // Works inside the same `preparado`, so the store sees no new object and `version` has to
    // announce the change.
    resampleLabels(preparado, editor.getState().estado?.rotulos ?? null, dims, header.orientation)
    versions.labels++
    solid.setState(({ version }) => ({ version: version + 1 }))
  }

  const observer = new ResizeObserver(([entry]) => {
    size.largura = entry!.contentRect.width
    size.altura = entry!.contentRect.height
    request()
  })
  // Of all boxes only this one also tells when the window moves to a display of other pixels.
  observer.observe(element, { box: 'device-pixel-content-box' })

  const unsubscribe = [
    solid.subscribe((state, before) => {
      if (PAINTED.some((key) => state[key] !== before[key])) request()
    }),
    view.subscribe((state, before) => {
      if (state.frame !== before.frame) prepare()
      if (state.displayed !== before.displayed) canvas?.show(state.displayed)
    }),
    editor.subscribe((state, before) => {
      // New labels must be resampled. A change in the list of segments alone, such as a colour,
      // needs just a new picture.
      if (state.version !== before.version || state.estado?.rotulos !== before.estado?.rotulos) relabel()
      else if (state.estado?.segmentos !== before.estado?.segmentos) {
        solid.setState(({ version }) => ({ version: version + 1 }))
      }
    }),
    onReducedMotion(() => solid.setState({ girandoAuto: false })),
    followGestures(view, element, { size, marcarInteracao, request }),
  ]
  prepare()

  return {
    retry: () => canvas?.retry(),
    end() {
      // Stopping the gestures in mid-drag starts the refinement timer once more, so the timers are
      // cleared after this loop.
      for (const stop of unsubscribe) stop()
      observer.disconnect()
      clearTimeout(preparation)
      clearTimeout(refinement)
      canvas?.end()
      // The store outlasts the stage, so what belonged to the canvas or a running movement is
      // taken back.
      solid.setState({ preparado: null, motor: null, girandoAuto: false, arrastando: 'nenhum' })
    },
  }
}

/**
 * One triangle covers the whole picture and the shader writes full opacity, so depth, stencil,
 * smoothed edges and transparency would go unused.
 */
const ATTRIBUTES: WebGLContextAttributes = {
  alpha: false,
  antialias: false,
  depth: false,
  stencil: false,
  // It is drawn on demand only, and what was shown must stay.
  preserveDrawingBuffer: true,
  powerPreference: 'high-performance',
}
