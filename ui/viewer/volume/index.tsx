import { type CSSProperties, useEffect, useState } from 'react'
import {
  Alert,
  api,
  baseName,
  classes,
  type Reading,
  Splitter,
  type Stake,
  unwrap,
  useI18n,
  useReading,
  useStore as useShell,
} from '../../shell'
import { NotOpened, Opening, useRereading } from '../kit'
import type { PanelMark, ViewerProps } from '../panel'
import { framesOf, releaseVoxels, returnVoxels } from '../planes/frames'
import { linkCrosshair } from '../planes/link'
import { rereadOverlay, useOverlay } from '../planes/overlay'
import {
  createVolumeView,
  MAX_SIDE_WIDTH,
  shownPlanes,
  useView,
  useViewState,
  ViewProvider,
  type VolumeView,
} from '../planes/view'
import { followSettings } from '../settings'
import { DraftOffers } from './drafts/Offers'
import { leaveDrafts } from './drafts/state'
import { rereadGlyphs, useGlyphs } from './glyphs/state'
import { InfoPanel } from './InfoPanel'
import { followKeys } from './keys'
import { OverlayAlerts } from './overlay/OverlayAlerts'
import { Pane } from './Pane'
import { SOLID } from './places'
import { SeriesStrip } from './SeriesStrip'
import { SidePanel } from './SidePanel'
import { Toolbar } from './Toolbar'
import { rereadTracts, useTracts } from './tracts/state'
import { Unplaced } from './Unplaced'
import '../kit/controls.css'
import './volume.css'

/** A volume in its three planes. */
export function NiftiViewer({ path, original, resting, ...viewer }: ViewerProps) {
  const { t } = useI18n()
  const [opening, again] = useReading(path, (path, ended) => openVolume(path, original, ended))
  const view = opening.state === 'read' ? opening.data : null
  const returning = useRest(path, view, { resting, displayed: viewer.displayed })
  const arquivo = baseName(path)
  for (const reading of [opening, returning]) {
    if (reading?.state === 'failed')
      return <NotOpened title={t('nifti.erro.titulo')} reason={reading.reason} path={path} onRetry={again} />
  }
  if (!view || returning)
    return <Opening title={t('nifti.carregando.titulo')} text={t('nifti.carregando.texto', { arquivo })} />
  if (view.planes.length === 0) {
    return (
      <div className="volume-message">
        <Alert kind="warning" title={t('nifti.erro.sem_planos_titulo')}>
          {t('nifti.erro.sem_planos_texto', { arquivo, dims: view.volume.dims.join(' × ') })}
        </Alert>
      </div>
    )
  }
  return (
    <ViewProvider value={view}>
      <Volume {...viewer} />
    </ViewProvider>
  )
}

async function openVolume(path: string, original: string, ended: AbortSignal): Promise<VolumeView> {
  const volume = unwrap(await api.img.nifti(path))
  const viewer = useShell.getState().settings?.viewer
  const options = {
    colormap: viewer?.defaultColormap ?? 'grayscale',
    interpolate: viewer?.interpolate ?? true,
    showCrosshair: viewer?.showCrosshair ?? true,
  }
  return createVolumeView(volume, options, ended, original)
}

/**
 * A volume that nobody needs for long leaves its voxels to the disk, until it is displayed again.
 * @returns How they come back, while they are away.
 */
function useRest(
  path: string,
  view: VolumeView | null,
  { resting, displayed }: Pick<ViewerProps, 'resting' | 'displayed'>,
): Reading<void> | null {
  const [released, setReleased] = useState<VolumeView | null>(null)
  useEffect(() => {
    // What was done on it may need them at any time.
    if (!view || !resting || Object.values(view.getState().marks).some(Boolean)) return
    releaseVoxels(view)
    setReleased(view)
  }, [view, resting])

  const isAway = view !== null && view === released
  const [returning] = useReading(isAway && displayed ? path : null, async (path, ended) => {
    const { data } = unwrap(await api.img.nifti(path))
    ended.throwIfAborted()
    returnVoxels(view!, data)
    setReleased(null)
  })
  return isAway ? returning : null
}

function Volume({
  attachment,
  displayed,
  inUse,
  onMark,
}: Omit<ViewerProps, 'path' | 'original' | 'resting'>) {
  const view = useView()
  const { timePoints } = view.volume
  const sideWidth = useViewState((state) => state.sideWidth)
  const hasSide = useViewState((state) => state.sideOpen || state.mode !== '3d')
  const playing = useViewState((state) => state.playing)
  useEffect(() => view.setState({ attachment, displayed, inUse }), [view, attachment, displayed, inUse])
  useEffect(
    () =>
      followSettings(({ defaultColormap, interpolate, showCrosshair }) =>
        view.setState((state) => ({
          colormap: defaultColormap ?? state.colormap,
          interpolate: interpolate ?? state.interpolate,
          showCrosshair: showCrosshair ?? state.showCrosshair,
        })),
      ),
    [view],
  )
  useEffect(() => (displayed ? linkCrosshair(view) : undefined), [view, displayed])
  useEffect(() => (inUse ? followKeys(view) : undefined), [view, inUse])
  useLayersAnew(displayed)
  useEffect(() => (playing && displayed ? framesOf(view).play() : undefined), [view, playing, displayed])
  const marks = useViewState((state) => state.marks)
  useEffect(
    () => onMark(together(Object.values(marks), (ending) => leaveDrafts(view, ending))),
    [onMark, marks, view],
  )

  const shown = shownPlanes(
    view,
    useViewState((state) => state.mode),
  )
  return (
    <div className="volume">
      <Toolbar />
      <div
        className={classes('body', !hasSide && 'alone')}
        style={{ '--side': `${sideWidth}px` } as CSSProperties}
      >
        <div className="viewing">
          <DraftOffers />
          <Unplaced />
          <OverlayAlerts />
          <div className={shown.length > 1 ? 'planes all' : 'planes'}>
            {shown.length === 0 && <SOLID.View />}
            {shown.map((plane) => (
              <Pane key={plane} plane={plane} />
            ))}
            {shown.length > 1 && <InfoPanel />}
          </div>
          {timePoints > 1 && <SeriesStrip />}
        </div>
        <Splitter
          direction="col"
          onResize={(pixels) =>
            view.setState(({ sideWidth }) => ({
              sideWidth: Math.max(240, Math.min(MAX_SIDE_WIDTH, sideWidth - pixels)),
            }))
          }
        />
        <SidePanel />
      </div>
    </div>
  )
}

/** What lies over the volume is as new as the volume itself. */
function useLayersAnew(displayed: boolean) {
  const view = useView()
  const pathsOf = (layer: { path: string } | null) => (layer ? [layer.path] : [])
  useRereading(displayed, pathsOf(useOverlay(({ layer }) => layer)), () => rereadOverlay(view))
  useRereading(displayed, pathsOf(useTracts(({ layer }) => layer)), () => rereadTracts(view))
  useRereading(displayed, pathsOf(useGlyphs(({ layer }) => layer)), () => rereadGlyphs(view))
}

function together(marks: PanelMark[], leave: Stake['leave']): PanelMark {
  const unsaved = marks.filter((mark) => mark !== null && mark !== 'keep')
  if (unsaved.length > 0) return { unsaved: () => unsaved.map((mark) => mark.unsaved()).join(' '), leave }
  return marks.includes('keep') ? 'keep' : null
}
