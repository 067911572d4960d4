import type { ConversionResult, ConvertedKind } from '../../shared/convert'
import type { ImageKind } from '../../shared/files'
import { type ENDINGS, EXT_NEEDS_R_CONVERSION, TIPOS_DE_SINAL } from '../../shared/files'
import type { FileEntry } from '../../shared/workspace'
import { t } from '../shell'
import { ehResultadoDeFonte, extensaoDe } from './document'

/** Where the conversion of a document stands. */
export type Phase =
  | { state: 'ocioso' }
  | { state: 'convertendo' }
  | { state: 'pronto'; result: ConversionResult }
  | { state: 'erro'; reason: string }
  /** It failed, and the person wants to see the file as it is. */
  | { state: 'dispensado' }

/** Whether only an R reader can open the document. Recordings are converted by their own viewer. */
export function precisaConverter(path: string, kind: ImageKind, entry: FileEntry | null): boolean {
  if (TIPOS_DE_SINAL.has(kind)) return false
  // Its bench needs what lies beside the file, and the back end converts surfaces by itself.
  if (kind === 'surface' && ehResultadoDeFonte(path)) return false
  return entry?.needsConversion ?? EXT_NEEDS_R_CONVERSION.has(extensaoDe(path))
}

export function formatoDeOrigem(path: string, entry: FileEntry | null): string {
  const extension = entry?.ext.toLowerCase() || extensaoDe(path)
  return extension ? `.${extension}` : t('visualizador.conversao.sem_extensao')
}

export function tipoConvertido(kind: ConvertedKind): ImageKind {
  return kind === 'signal' ? 'eeg' : kind
}

export interface Reader {
  formats: string
  pacotes: string
  nota: string
}

/** What reads each format, for people who wonder. Our readers need R alone, but for files that are HDF5 inside. */
export function leitoresPorFormato(): Reader[] {
  return Object.values(READERS)
    .flat()
    .map(([formats, chave, pacotes]) => ({
      formats,
      pacotes: pacotes ?? t('visualizador.leitor.sem_pacote'),
      nota: t(`visualizador.leitor.${chave}.nota`),
    }))
}

type Note = 'gifti' | 'freesurfer_sup' | 'freesurfer_vol' | 'outros_vol' | 'eeglab' | 'meg' | 'fnirs' | 'tiff'

/** By reader, in the order in which they are told. */
const READERS: Record<keyof typeof ENDINGS.readerInR, [formats: string, chave: Note, pacotes?: string][]> = {
  surface: [
    ['.gii (GIFTI)', 'gifti'],
    ['lh.pial, .inflated, .curv, .annot', 'freesurfer_sup'],
  ],
  volume: [
    ['.mgh, .mgz', 'freesurfer_vol'],
    ['.nrrd, .nhdr, .mnc', 'outros_vol', 'hdf5r (MINC 2)'],
  ],
  eeglab: [['.set, .fdt (EEGLAB)', 'eeglab', 'hdf5r (MATLAB 7.3)']],
  fif: [['.fif, .ds, .sqd, .con (MEG)', 'meg']],
  ctf: [],
  kit: [],
  snirf: [['.snirf, .nirs (fNIRS)', 'fnirs']],
  raster: [['.tif, .tiff', 'tiff']],
  dicom: [],
}
