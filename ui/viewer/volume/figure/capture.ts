import { createStore, useStore } from 'zustand'
import { baseName, oneAtATime, saveFile, t, useStore as useShell } from '../../../shell'
import {
  comporVista,
  type FigureOptions,
  type FigureSource,
  OWN_MEMORY,
  orientacaoNaTela,
  type Plane,
  pixelRatio,
  possibleScale,
  stemOf,
  tellReduced,
  withStartingTurn,
} from '../../kit'
import { overlayOf } from '../../planes/overlay'
import { coloursOf } from '../../planes/signed'
import { geometryOf, perView, shownPlanes, useView, type VolumeView } from '../../planes/view'
import { scaleMarks } from '../overlay/scale'

interface Capture {
  /** 0 leaves it to the number of planes. */
  captureColumns: number
  capEscala: boolean
  capOrientacao: boolean
  capAmpliacao: number
  capLegenda: string
  capturando: boolean
}

export const captureOf = perView((view) => {
  const store = createStore<Capture>(() => ({
    captureColumns: 0,
    capEscala: true,
    capOrientacao: true,
    capAmpliacao: 2,
    capLegenda: '',
    capturando: false,
  }))
  const run = oneAtATime((capturando) => store.setState({ capturando }))
  return { ...store, save: () => run(() => save(view, store.getState)) }
})

export function useCapture<T>(select: (state: Capture) => T): T {
  return useStore(captureOf(useView()), select)
}

/** Saves the planes on display as a figure. */
export function capturarVista(view: VolumeView): Promise<void> {
  return captureOf(view).save()
}

async function save(view: VolumeView, settings: () => Capture) {
  const shown = () => shownPlanes(view, view.getState().mode).filter((plane) => view.panes[plane])
  if (shown().length === 0) {
    return useShell.getState().toast({ kind: 'warning', title: t('nifti.captura.sem_planos') })
  }
  const { filePath } = view.volume
  const content = () => figureOf(view, shown(), settings())
  const texts = { saved: 'nifti.captura.salvo', failed: 'nifti.captura.erro' } as const
  await saveFile(`${stemOf(filePath) || 'vista'}_vista.png`, content, texts)
}

function figureOf(view: VolumeView, planes: readonly Plane[], settings: Capture): Promise<Uint8Array> {
  const { layer } = overlayOf(view).getState()
  const options: FigureOptions = {
    colunas: settings.captureColumns || undefined,
    barraDeEscala: settings.capEscala,
    mostrarOrientacao: settings.capOrientacao,
    ampliacao: settings.capAmpliacao,
    legenda: settings.capLegenda.trim() || baseName(view.original),
    escalas: layer?.visivel
      ? [{ colormap: coloursOf(layer.cmapNome), marks: scaleMarks(layer), name: baseName(layer.path) }]
      : [],
  }
  const ratio = pixelRatio()
  const sizes = planes.map((plane) => {
    const { clientWidth, clientHeight } = view.panes[plane]!.element
    return { width: clientWidth * ratio, height: clientHeight * ratio, rotulo: plane }
  })
  const ampliacao = possibleScale(sizes, options)
  tellReduced('nifti.captura.reduzida', settings.capAmpliacao, ampliacao)
  const panels = planes.map((plane) => panelOf(view, plane, ampliacao))
  return comporVista(panels, { ...options, ampliacao })
}

/** A plane as it is on display, but painted as large as the figure needs it: enlarging pixels would blur it. */
function panelOf(view: VolumeView, plane: Plane, ampliacao: number): FigureSource {
  const { element, paint } = view.panes[plane]!
  const { clientWidth: width, clientHeight: height } = element
  const ratio = pixelRatio()
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * ratio * ampliacao)
  canvas.height = Math.round(height * ratio * ampliacao)
  const context = canvas.getContext('2d', OWN_MEMORY)
  context?.scale(ratio * ampliacao, ratio * ampliacao)
  if (context) paint(context, width, height)

  const geom = geometryOf(view, plane, view.getState().position)
  const { viewport } = view.viewports[plane].getState()
  return {
    canvas,
    density: ampliacao,
    rotulo: t(geom.label),
    orientacao: orientacaoNaTela(geom, withStartingTurn(viewport, geom.turn)),
    mmPorPixel: geom.dRef / (viewport.zoom * ratio),
  }
}
