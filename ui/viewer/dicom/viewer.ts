import { createStore, type StoreApi } from 'zustand'
import type { ColormapName } from '../../../shared/constants'
import type { DicomSeries } from '../../../shared/imaging'
import { api, baseName, errorMessage, t, unwrap, useStore } from '../../shell'
import { tipoConvertido } from '../conversion'
import { createViewport, type ViewportStore } from '../kit'
import { createDisplay } from './display'
import { createFilm, createPrefetch } from './film'
import { createFrames } from './frames'
import { estatisticasRegiao, proportions, type Sketch, spacingOf, valueUnit } from './measures'
import { findOpened } from './moves'
import {
  type DicomState,
  initialState,
  type MedidaDicom,
  type PaneId,
  type Shown,
  viewportOwner,
  windowOwner,
} from './state'
import { dragWindow } from './window'

const PANES: readonly PaneId[] = ['a', 'b']

export type ViewportAction =
  'mais' | 'menos' | 'cem' | 'ajustar' | 'reiniciar' | 'girarE' | 'girarD' | 'espelharH' | 'espelharV'

/** A state change as `moves.ts` describes them. */
type Move<Args extends unknown[]> = (state: DicomState, ...args: Args) => Partial<DicomState>

/** One open series viewer. Its components only show what is here. */
export interface Dicom {
  store: StoreApi<DicomState>
  change<Args extends unknown[]>(move: Move<Args>, ...args: Args): void
  viewports: Record<PaneId, ViewportStore>
  /** The one that a pane's picture lies by; with the zoom synchronised, B's lies by A's. */
  viewportOf(pane: PaneId): ViewportStore
  /** Keeps the panes up to date, until the answered function is called. */
  start(): () => void
  /** Out of sight nothing plays, and only what was on display is kept. */
  setDisplayed(displayed: boolean): void
  onArea(pane: PaneId, width: number, height: number): void
  areaOf(pane: PaneId): Area
  acaoViewport(pane: PaneId, action: ViewportAction): void
  zoomRoda(pane: PaneId, event: WheelEvent): void
  /** Follows a drag that moves the picture or changes its window. */
  pressViewport(pane: PaneId, event: React.MouseEvent): void
  /** Measures on what is displayed, or was when the drawing began. */
  criarMedida(pane: PaneId, sketch: Sketch, shown?: Shown | null): void
  converterComR(path: string): Promise<void>
}

interface Area {
  width: number
  height: number
}

export function createDicom(path: string, found: DicomSeries[], colormap: ColormapName): Dicom {
  const store = createStore<DicomState>()(() => openedAt(initialState(path, colormap), found))
  const frames = createFrames((key) => PANES.some((pane) => store.getState()[pane].shown?.key === key))
  const followers = [
    createDisplay(store, frames, 'a'),
    createDisplay(store, frames, 'b'),
    createFilm(store, frames),
    createPrefetch(store, frames),
  ]
  const areas = { a: { width: 0, height: 0 }, b: { width: 0, height: 0 } }
  let pressed: PaneId = 'a'
  let measured = 0

  const setFitted = (pane: PaneId, isFitted: boolean) => {
    if (store.getState()[pane].isFitted !== isFitted)
      store.setState((state) => ({ [pane]: { ...state[pane], isFitted } }))
  }
  const arrastarJanela = (dx: number, dy: number) =>
    store.setState((state) => {
      const pane = windowOwner(state, pressed)
      const { win, shown } = state[pane]
      return win
        ? { [pane]: { ...state[pane], win: dragWindow(win, shown?.frame ?? NO_VALUES, dx, dy) } }
        : {}
    })
  const viewportFor = (pane: PaneId) =>
    createViewport(() => ({
      onPrimaryDrag(dx, dy) {
        setFitted(pane, false)
        viewports[pane]
          .getState()
          .setViewport((state) => ({ ...state, panX: state.panX + dx, panY: state.panY + dy }))
      },
      onSecondaryDrag: arrastarJanela,
    }))
  const viewports: Record<PaneId, ViewportStore> = { a: viewportFor('a'), b: viewportFor('b') }
  const ownerOf = (pane: PaneId) => viewportOwner(store.getState(), pane)

  /** What each pane was last fitted to. */
  const fitted: Partial<Record<PaneId, string>> = {}
  const fitPane = (pane: PaneId) => {
    const { shown, isFitted } = store.getState()[pane]
    const { width, height } = areas[pane]
    const { viewport, aoAjustar } = viewports[pane].getState()
    const to = `${isFitted} ${shown?.key} ${width} ${height} ${viewport.rotation}`
    if (to === fitted[pane]) return
    fitted[pane] = to
    if (!isFitted || !shown || !(width > 0 && height > 0)) return
    const { unitsW, unitsH } = proportions(shown)
    aoAjustar(unitsW, unitsH, width, height)
  }

  const dicom: Dicom = {
    store,
    viewports,
    change: (move, ...args) => store.setState((state) => move(state, ...args)),
    viewportOf: (pane) => viewports[ownerOf(pane)],
    areaOf: (pane) => areas[pane],

    start() {
      const update = () => {
        for (const follow of followers) follow()
        for (const pane of PANES) fitPane(pane)
      }
      const unsubscribe = store.subscribe(update)
      update()
      return () => {
        unsubscribe()
        for (const follow of followers) follow(false)
        for (const pane of PANES) viewports[pane].release()
      }
    },

    setDisplayed(displayed) {
      frames.keepOnlyDisplayed(!displayed)
      if (!displayed) store.setState({ film: null })
    },

    onArea(pane, width, height) {
      areas[pane] = { width, height }
      fitPane(pane)
    },

    acaoViewport(pane, action) {
      const owner = ownerOf(pane)
      const controls = viewports[owner].getState()
      const actions: Record<ViewportAction, () => void> = {
        mais: controls.aproximar,
        menos: controls.afastar,
        cem: () => controls.setViewport((state) => ({ ...state, zoom: 1, panX: 0, panY: 0 })),
        ajustar: () => {},
        reiniciar: controls.reiniciar,
        girarE: controls.girarEsquerda,
        girarD: controls.girarDireita,
        espelharH: controls.espelharH,
        espelharV: controls.espelharV,
      }
      if (action === 'mais' || action === 'menos' || action === 'cem') setFitted(owner, false)
      if (action === 'ajustar' || action === 'reiniciar') {
        setFitted(owner, true)
        fitted[owner] = undefined
      }
      actions[action]()
      fitPane(owner)
    },

    zoomRoda(pane, event) {
      setFitted(ownerOf(pane), false)
      viewports[ownerOf(pane)].getState().onWheel(event)
    },

    pressViewport(pane, event) {
      pressed = pane
      viewports[ownerOf(pane)].getState().onMouseDown(event)
    },

    criarMedida(pane, sketch, shown = store.getState()[pane].shown) {
      if (!shown) return
      const { series, instance, instanceIndex, frame } = shown
      const medida: MedidaDicom = {
        id: `m${++measured}`,
        pane,
        serieUid: series.seriesInstanceUid,
        serieRotulo: series.seriesDescription,
        instanciaIndice: instanceIndex,
        instanciaTotal: series.instances.length,
        espacamento: spacingOf(series, instance),
        unidade: valueUnit(shown, t),
        ...(frame.frameCount > 1 && { frame: { index: frame.frameIndex, count: frame.frameCount } }),
        ...withStats(sketch, frame),
      }
      store.setState(({ medidas }) => ({ medidas: [...medidas, medida], showMedidas: true }))
    },

    async converterComR(path) {
      if (store.getState().conversion.state === 'running') return
      store.setState({ conversion: { state: 'running', path, since: Date.now() } })
      try {
        const result = unwrap(await api.img.convert(path))
        store.setState({ conversion: { state: 'idle' } })
        const name = baseName(result.path)
        const { openDoc, toast } = useStore.getState()
        openDoc({ path: result.path, name, kind: tipoConvertido(result.kind), original: path })
        toast({
          kind: 'success',
          title: t('dicom.conversao.concluida'),
          message: t('dicom.conversao.concluida_msg', {
            formato: result.sourceFormat,
            leitor: result.reader,
            cache: result.cached ? t('dicom.conversao.em_cache') : '',
            arquivo: name,
          }),
        })
        const message = result.notes.slice(0, 3).join(' · ')
        if (message) toast({ kind: 'info', title: t('dicom.conversao.avisos'), message })
      } catch (error) {
        store.setState({ conversion: { state: 'failed', path, reason: errorMessage(error) } })
      }
    },
  }
  return dicom
}

const NO_VALUES = { min: 0, max: 0 }

function openedAt(state: DicomState, found: DicomSeries[]): DicomState {
  const start = findOpened(found, state.path)
  if (!start) return { ...state, others: found }
  return { ...state, seriesList: found, a: { ...state.a, ...start }, b: { ...state.b, ...start } }
}

function withStats(sketch: Sketch, frame: Shown['frame']) {
  if (sketch.tipo !== 'retangulo' && sketch.tipo !== 'elipse') return sketch
  return { ...sketch, stats: estatisticasRegiao(frame, sketch.tipo, sketch.a, sketch.b) }
}
