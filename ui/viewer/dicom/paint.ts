/*
 * Draws one pane in layers: the frame is turned into colours on a canvas of its own, that is drawn
 * under the viewport's transform, and measurements, the sketch and pending points go on top. Each
 * paint reads the stores afresh, so the subscriptions carry no data and only request one. Window
 * and viewport may be those of the other pane, when the two are synchronised.
 */
import { getColormap, t, useStore, windowToRange } from '../../shell'
import { aplicarTransformacao, createLayer, createPainter, imagemParaTela, sliceToImageData } from '../kit'
import { desenharMedida, drawPending, type Pen, startDrawing } from './drawing'
import type { Hand } from './hand'
import { type Measured, proportions, spacingOf, valueUnit } from './measures'
import { type DicomState, type MedidaDicom, type PaneId, type Shown, windowOf } from './state'
import type { Dicom } from './viewer'

/** Keeps a pane's canvas painted, without any component taking part, until the answered function is called. */
export function paintPane(canvas: HTMLCanvasElement, dicom: Dicom, pane: PaneId, hand: Hand): () => void {
  const layer = createLayer()
  const painter = createPainter(canvas, (context, width, height) => {
    const area = dicom.areaOf(pane)
    // Reported before the state and the viewport are read, so that whatever it changes at once is
    // already in this paint.
    if (area.width !== width || area.height !== height) dicom.onArea(pane, width, height)
    const state = dicom.store.getState()
    const { shown } = state[pane]
    const win = windowOf(state, pane)
    if (!shown || !win) return
    const { frame } = shown

    // Two inversions cancel out: a frame that is inverted by itself looks plain under the extra
    // one.
    const invert = frame.invert !== state.extraInvert
    const { low, high } = windowToRange(win.center, win.width)
    // The key names each value that the pixels are computed from. One that is added to the
    // conversion has to be added here too.
    layer.show(`${shown.key} ${low} ${high} ${state.colormap} ${invert}`, (last) =>
      sliceToImageData(
        ...([frame.data, frame.width, frame.height, low, high] as const),
        ...([getColormap(state.colormap), invert, last] as const),
      ),
    )
    const { viewport } = dicom.viewportOf(pane).getState()
    context.save()
    aplicarTransformacao(context, viewport, width, height)
    context.imageSmoothingEnabled = useStore.getState().settings?.viewer.interpolate ?? true
    const { ax, ay, unitsW, unitsH } = proportions(shown)
    context.drawImage(layer.canvas, -unitsW / 2, -unitsH / 2, unitsW, unitsH)
    context.restore()

    const measures = measuresOn(state, pane, shown)
    const { sketch, points } = hand.store.getState()
    // Setting a font makes the browser lay the page out, which is not to happen for nothing while a film plays.
    if (measures.length === 0 && !sketch && points.length === 0) return
    startDrawing(context)
    // Points are scaled by the same proportions as the image, and come out in screen coordinates,
    // which is why the transform is undone before they are drawn.
    const place: Pen['place'] = ({ x, y }) =>
      imagemParaTela(viewport, x * ax, y * ay, width, height, unitsW, unitsH)
    const pen: Pen = { context, width, height, place, t, taken: [] }
    for (const measure of measures) desenharMedida(pen, measure)
    if (sketch) desenharMedida(pen, asMeasured(sketch, shown), true)
    if (points.length > 0) drawPending(pen, points)
  })

  const subscriptions = [
    dicom.store.subscribe((state, before) => {
      // A drawing belongs to the image and the tool it was begun with, so a change of either ends
      // it.
      if (state[pane].shown !== before[pane].shown || state.ferramenta !== before.ferramenta) hand.letGo()
      painter.request()
    }),
    hand.store.subscribe((state, before) => {
      if (state.sketch !== before.sketch || state.points !== before.points) painter.request()
    }),
    // Either may be the pane's, as the zoom is synchronised or not.
    dicom.viewports.a.subscribe(painter.request),
    dicom.viewports.b.subscribe(painter.request),
    useStore.subscribe((state, before) => {
      if (state.settings !== before.settings) painter.request()
    }),
  ]
  return () => {
    // Unsubscribed first, so that letting go of the hand can't request another paint.
    for (const unsubscribe of subscriptions) unsubscribe()
    hand.letGo()
    painter.stop()
  }
}

/**
 * Goes by the image on the screen and not by the one chosen: while the next one loads, the old
 * image keeps its own measurements. The frame isn't compared, as they are drawn on all frames.
 */
function measuresOn({ medidas }: DicomState, pane: PaneId, { series, instanceIndex }: Shown): MedidaDicom[] {
  return medidas.filter(
    (medida) =>
      medida.pane === pane &&
      medida.serieUid === series.seriesInstanceUid &&
      medida.instanciaIndice === instanceIndex,
  )
}

/** Its values are read when it is finished. */
function asMeasured(
  sketch: NonNullable<ReturnType<Hand['store']['getState']>['sketch']>,
  shown: Shown,
): Measured {
  const { series, instance } = shown
  return { ...sketch, espacamento: spacingOf(series, instance), unidade: valueUnit(shown, t) }
}
