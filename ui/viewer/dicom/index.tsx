/*
 * Reads the folder that a DICOM file lies in through the back end and shows the reading, its
 * failure or the series found. Once the series are there, `Folder` makes one `Dicom` object and
 * shares it by context; whatever is drawn below takes its state from that object's store. `Screen`
 * then chooses between a notice and the full layout by whether pane A has images, and `Series`
 * lays out toolbars, panes and side panels. Measurements flow the other way: a change in the store
 * is reported through `onMark`.
 */
import { useEffect, useState } from 'react'
import type { DicomSeries } from '../../../shared/imaging'
import {
  api,
  Button,
  baseName,
  Empty,
  Icon,
  Splitter,
  unwrap,
  useI18n,
  useReading,
  useStore,
} from '../../shell'
import { AnalyseInR, NotOpened, Opening } from '../kit'
import type { ViewerProps } from '../panel'
import { followSettings } from '../settings'
import { FilmBars } from './FilmBars'
import { DicomContext, useDicom, useDicomState } from './live'
import { AnnotationDialog, MeasuresPanel } from './MeasuresPanel'
import { MetaPanel } from './MetaPanel'
import { DicomPane } from './Pane'
import { SeriesPanel } from './SeriesPanel'
import { imageCount } from './state'
import { Toolbars } from './Toolbars'
import { createDicom } from './viewer'
import './dicom.css'

const readFolder = async (path: string) => unwrap(await api.img.dicomScan(path))

/** The series of the folder that a DICOM file lies in, opened at that file. */
export function DicomViewer({ path, displayed, onMark }: ViewerProps) {
  const { t } = useI18n()
  const [reading, again] = useReading(path, readFolder)
  return (
    <div className="dicom">
      {reading.state === 'read' ? (
        <Folder path={path} found={reading.data} displayed={displayed} onMark={onMark} />
      ) : reading.state === 'failed' ? (
        <NotOpened
          title={t('dicom.erro.abrir')}
          reason={reading.reason}
          path={path}
          onRetry={again}
          actions={<AnalyseInR path={path} />}
        />
      ) : (
        <>
          <FileName path={path} />
          <Opening text={t('dicom.estado.lendo')} />
        </>
      )}
    </div>
  )
}

function FileName({ path }: { path: string }) {
  return (
    <div className="toolbar" title={path}>
      <Icon>🩻</Icon> {baseName(path)}
    </div>
  )
}

interface FolderProps extends Pick<ViewerProps, 'path' | 'displayed' | 'onMark'> {
  found: DicomSeries[]
}

function Folder({ path, found, displayed, onMark }: FolderProps) {
  // The initializer runs at mounting and not at later renders, so a new `path` or `found` does not
  // reach this object while `Folder` stays mounted. Without loaded settings the colormap starts as
  // grayscale.
  const [dicom] = useState(() =>
    createDicom(path, found, useStore.getState().settings?.viewer.defaultColormap ?? 'grayscale'),
  )
  // What `start()` returns goes back to React as the effect's cleanup, so the braceless arrow
  // matters: with braces and no `return`, the cleanup would be lost.
  useEffect(() => dicom.start(), [dicom])
  useEffect(() => dicom.setDisplayed(displayed), [dicom, displayed])
  useEffect(
    () =>
      followSettings(({ defaultColormap }) => {
        // Settings without a default colormap leave the one in use as it is.
        if (defaultColormap) dicom.store.setState({ colormap: defaultColormap })
      }),
    [dicom],
  )
  useEffect(
    () =>
      dicom.store.subscribe(({ medidas }, before) => {
        // The listener runs at every change of the store, so comparing the arrays by reference
        // keeps `onMark` from being called for each of them. It also means that `medidas` must be
        // replaced, not changed in place, to be noticed. The first measurement gives 'keep', and
        // deleting the last gives null.
        if (medidas !== before.medidas) onMark(medidas.length > 0 ? 'keep' : null)
      }),
    [dicom, onMark],
  )
  // The context value is the same object for as long as `Folder` is mounted, so the context itself
  // causes no redraws; those come from the selectors on the store.
  return (
    <DicomContext value={dicom}>
      <Screen path={path} />
    </DicomContext>
  )
}

function Screen({ path }: { path: string }) {
  const { t } = useI18n()
  const others = useDicomState((state) => state.others)
  // Selecting the boolean, not the count, redraws this component when the answer flips and not
  // whenever the number of images changes.
  const empty = useDicomState((state) => imageCount(state, 'a') === 0)
  if (!empty) return <Series />
  return (
    <>
      <FileName path={path} />
      {others ? (
        <NoImage others={others} />
      ) : (
        <Empty icon="🩻" title={t('dicom.vazio.titulo')} action={<AnalyseInR path={path} />}>
          {t('dicom.vazio.texto')}
        </Empty>
      )}
    </>
  )
}

/** Another file's picture under this one's name would be taken for it. */
function NoImage({ others }: { others: DicomSeries[] }) {
  // The button moves `others` into `seriesList` in one update, so no subscriber sees a state in
  // which the series are in neither place. `Screen` leaves this notice as soon as `others` is null
  // or pane A has images.
  const { store } = useDicom()
  const { t } = useI18n()
  const show = () => store.setState({ others: null, seriesList: others })
  return (
    <Empty
      icon="🩻"
      title={t('dicom.sem_imagem.titulo')}
      action={
        <Button variant="primary" onClick={show}>
          {t('dicom.sem_imagem.ver_series')}
        </Button>
      }
    >
      {t('dicom.sem_imagem.texto')}
    </Empty>
  )
}

function Series() {
  const comparing = useDicomState((state) => state.comparando)
  // The panel needs something to tell: with one complete series it stays hidden even when
  // `showSeriesPanel` is on, while a single truncated series still shows it.
  const showSeries = useDicomState(
    ({ showSeriesPanel, seriesList }) =>
      showSeriesPanel && (seriesList.length > 1 || seriesList[0]?.truncated === true),
  )
  const showMedidas = useDicomState((state) => state.showMedidas)
  const showMeta = useDicomState((state) => state.showMeta)
  return (
    <>
      <Toolbars />
      <div className="body">
        {showSeries && <SeriesPanel />}
        <div className="center">
          <div className={comparing ? 'panes comparing' : 'panes'}>
            <DicomPane pane="a" />
            {comparing && <DicomPane pane="b" />}
          </div>
          <FilmBars />
        </div>
        {(showMedidas || showMeta) && (
          <RightColumn>
            {showMedidas && <MeasuresPanel />}
            {showMeta && <MetaPanel />}
          </RightColumn>
        )}
      </div>
      <AnnotationDialog />
    </>
  )
}

const META_WIDTH = { min: 260, max: 620 }

function RightColumn({ children }: { children: React.ReactNode }) {
  const { store } = useDicom()
  const width = useDicomState((state) => state.metaWidth)
  // The splitter stands before the column, so a positive movement makes the column narrower. At a
  // width of 300, a movement of 50 gives 250, which is held at 260. The updater form starts from
  // the latest width, so quick movements add up.
  const resize = (pixels: number) =>
    store.setState(({ metaWidth }) => ({
      metaWidth: Math.max(META_WIDTH.min, Math.min(META_WIDTH.max, metaWidth - pixels)),
    }))
  return (
    <>
      <Splitter direction="col" onResize={resize} />
      <aside className="right" style={{ width }}>
        {children}
      </aside>
    </>
  )
}
