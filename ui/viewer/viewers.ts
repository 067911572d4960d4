import type { ImageKind } from '../../shared/files'
import { isConvertedSignal, TIPOS_DE_SINAL } from '../../shared/files'
import { type Part, part } from '../shell'
import { ehConferenciaDeEletrodos, ehResultadoDeFonte, ehTabelaDeContatos } from './document'
import type { ViewerProps } from './panel'

/**
 * What shows which files: the first entry that fits wins, so those that go by a file's name stand before those that
 * go by its kind. Each is loaded when it is first needed.
 */
const VIEWERS: { shows(kind: ImageKind, path: string): boolean; viewer: Part<ViewerProps> }[] = [
  {
    shows: (_, path) => ehConferenciaDeEletrodos(path),
    viewer: part(async () => (await import('./electrodes')).EletrodosBench),
  },
  {
    shows: (kind, path) =>
      ehResultadoDeFonte(path) && (kind === 'surface' || /[\\/]malha\.json$/i.test(path)),
    viewer: part(async () => (await import('./sources')).SourceBench),
  },
  { shows: (kind) => kind === 'dicom', viewer: part(async () => (await import('./dicom')).DicomViewer) },
  { shows: (kind) => kind === 'nifti', viewer: part(async () => (await import('./volume')).NiftiViewer) },
  { shows: (kind) => kind === 'tract', viewer: part(async () => (await import('./tracts')).TractViewer) },
  {
    shows: (kind) => kind === 'surface',
    viewer: part(async () => (await import('./surfaces')).SurfaceViewer),
  },
  {
    shows: (kind, path) => TIPOS_DE_SINAL.has(kind) || isConvertedSignal(path),
    viewer: part(async () => (await import('./signals')).SignalViewer),
  },
  {
    shows: (kind, path) => kind === 'table' && ehTabelaDeContatos(path),
    viewer: part(async () => (await import('./contacts')).PainelDeContatos),
  },
  {
    shows: (kind) => kind === 'table',
    viewer: part<ViewerProps>(async () => (await import('./documents/TableViewer')).TableViewer),
  },
  {
    shows: (kind) => kind === 'json' || kind === 'text',
    viewer: part<ViewerProps>(async () => (await import('./documents/TextViewer')).TextViewer),
  },
  {
    shows: (kind) => kind === 'raster',
    viewer: part(async () => (await import('./picture/RasterViewer')).RasterViewer),
  },
]

// The pages for development and tests have one more.
if (import.meta.env.MODE !== 'production')
  VIEWERS.unshift({
    shows: (_, path) => path.endsWith('.notes'),
    viewer: part(async () => (await import('./dev/NotesPanel')).NotesPanel),
  })

/** Null for a file that cannot be displayed. */
export function viewerOf(kind: ImageKind, path: string): Part<ViewerProps> | null {
  return VIEWERS.find(({ shows }) => shows(kind, path))?.viewer ?? null
}
