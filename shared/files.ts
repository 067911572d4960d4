/** The kind of a file, by its name or content. */
export const IMAGE_KINDS = [
  'nifti',
  'dicom',
  'eeg',
  'meg',
  'fnirs',
  'surface',
  'tract',
  'raster',
  'table',
  'json',
  'text',
  'archive',
  'unknown',
] as const
export type ImageKind = (typeof IMAGE_KINDS)[number]

const words = (text: string) => text.split(' ')

/**
 * The endings of files, each list by its use: in lower case, without the dot. They differ where the uses do, so none is
 * made from another: whoever adds a format goes through them all.
 */
export const ENDINGS = {
  /** The kind of a file: which viewer shows it, and which analyses take it. */
  kind: {
    nifti: words('nii nii.gz hdr img gz mgh mgz nrrd nhdr mnc'),
    dicom: words('dcm dicom ima'),
    eeg: words('edf bdf vhdr eeg vmrk set fdt cnt bdfz nwb mefd'),
    meg: words('fif ds res4 meg4 sqd con'),
    fnirs: words('snirf nirs wl1 wl2'),
    surface: words('gii surf pial white inflated sphere curv annot'),
    tract: words('trk tck'),
    raster: words('png jpg jpeg gif bmp webp tif tiff svg'),
    table: words('tsv csv'),
    json: words('json ipynb'),
    text: words('txt md rst log bval bvec par yml yaml cff r rmd qmd py m jl sh bat'),
    archive: words('zip tar xz'),
  } satisfies Partial<Record<ImageKind, string[]>>,

  /** Recordings that the application reads itself. Those of BDF may have more letters behind theirs. */
  recording: {
    edf: words('edf rec'),
    bdf: words('bdf'),
    brainvision: words('vhdr vmrk eeg dat seg avg'),
    snirf: words('snirf'),
  },
  /** Recordings that it doesn't. */
  recordingToConvert: ['set', 'fdt', 'fif', 'cnt', 'mff', 'gdf', 'nwb', 'mat', 'bdfz'],

  /** Pictures that the window shows as they are. */
  picture: {
    png: words('png'),
    jpeg: words('jpg jpeg jpe jfif'),
    gif: words('gif'),
    bmp: words('bmp dib'),
    webp: words('webp'),
    svg: words('svg'),
  },
  /** Pictures that it doesn't. */
  pictureToConvert: ['tif', 'tiff', 'heic', 'heif', 'avif', 'psd'],

  /** Only a reader in R opens them. */
  needsR: words(
    'set fdt cnt nwb fif ds res4 meg4 sqd con snirf nirs wl1 wl2 gii surf pial white inflated sphere ' +
      'curv annot mgh mgz nrrd nhdr mnc tif tiff',
  ),
  /** What each reader in R converts. It knows DICOM by what the file holds. */
  readerInR: {
    eeglab: words('set fdt'),
    fif: words('fif'),
    ctf: words('ds res4 meg4'),
    kit: words('sqd con'),
    snirf: words('snirf nirs wl1 wl2'),
    surface: words('gii surf pial white smoothwm orig inflated sphere curv sulc thickness area annot label'),
    volume: words('mgh mgz nrrd nhdr mnc'),
    raster: words('tif tiff'),
    dicom: [],
  },
  /** Nothing reads them yet. */
  withoutReader: ['cnt', 'nwb', 'mefd', 'bdfz', 'mff', 'gdf'],

  /** The other half of a recording that is kept in two files. */
  otherHalf: { set: 'fdt', fdt: 'set', wl1: 'wl2', wl2: 'wl1', res4: 'meg4', meg4: 'res4' },
  /** What analyses read by themselves beside a file of the same name. */
  readAlong: {
    nii: words('json tsv bval bvec'),
    'nii.gz': words('json tsv bval bvec'),
    vhdr: words('eeg dat seg avg vmrk'),
    eeg: words('vhdr vmrk'),
    hdr: words('img'),
    img: words('hdr'),
    set: words('fdt'),
  },
  /** Volumes that stay volumes when they are compressed. */
  volumeInside: words('nii hdr img'),
  /** A search for DICOM doesn't open them. */
  neverDicom: words(
    'nii gz bz2 xz zip tar 7z rar json tsv csv txt md log xml yml yaml png jpg jpeg gif bmp webp tif tiff svg pdf ' +
      'html htm css js ts py r rmd edf bdf vhdr vmrk set fdt fif cnt snirf mat npy nrrd mgz mgh gii exe dll so dylib',
  ),

  /** Files of a study's sessions that an analysis can be run on, and what belongs to them. */
  cohort: words('nii nii.gz mgz mgh gii edf bdf vhdr set fif snirf cnt eeg trk tck'),
  cohortCompanion: words('bval bvec tsv'),
  /** What becomes an object of the R session; what needs a reader in R does, too, but for the last list. */
  session: {
    volume: words('nii nii.gz hdr img hdr.gz img.gz'),
    table: words('tsv csv txt'),
    recording: words('edf bdf vhdr vmrk eeg'),
    never: words('cnt nwb tif tiff'),
  },
  /** Files of a published dataset that the Viewer shows as they were downloaded. */
  published: words('nii nii.gz dcm edf bdf vhdr png jpg jpeg tsv csv json txt'),

  /** Tables in a program's own format, which it can save as CSV. */
  spreadsheet: words('xlsx xls xlsm xlsb ods numbers'),

  /** File dialogs, which know only endings of one part: "gz" stands for "nii.gz". */
  dialog: {
    nifti: words('nii gz hdr img'),
    dicom: words('dcm dicom ima'),
    sinais: words('edf bdf vhdr vmrk eeg set fdt fif cnt snirf'),
    raster: words('png jpg jpeg gif bmp webp tif tiff svg'),
    tabelas: words('tsv csv'),
    metadados: words('json txt md log bval bvec'),
  },
  viewerDialog: {
    nifti: words('nii gz hdr img'),
    volumes_outros: words('mgh mgz nrrd nhdr mnc'),
    dicom: words('dcm dicom ima'),
    sinais: words('edf bdf vhdr eeg set fif cnt snirf'),
    meg: words('fif ds res4 meg4 sqd con'),
    fnirs: words('snirf nirs wl1 wl2'),
    superficies: words('gii surf pial white inflated sphere curv annot'),
    tractogramas: words('trk tck'),
    imagens: words('png jpg jpeg gif bmp webp tif tiff svg'),
    tabelas: words('tsv csv'),
    json_texto: words('json txt md rst log bval bvec yml yaml cff r rmd qmd py ipynb m jl sh bat'),
  },
  /** The Viewer opens them, too, though no list of its dialog names them. */
  viewerDialogBesides: words('vmrk fdt nwb'),
  niftiDialog: words('nii gz'),
  volumeDialog: words('nii gz hdr img mgz mgh nrrd nhdr mnc'),
  surfaceDialog: words('gii surf pial white inflated sphere'),
  surfaceMapDialog: words('gii curv annot label mgh mgz shape func thickness sulc txt asc'),
  tractDialog: words('trk tck'),
  tableDialog: words('tsv csv txt'),
} as const

/** From a lower-case extension without its dot to the kind of file. */
export const EXT_KIND: ReadonlyMap<string, ImageKind> = new Map(
  Object.entries(ENDINGS.kind).flatMap(([kind, endings]) =>
    endings.map((ending): [string, ImageKind] => [ending, kind as ImageKind]),
  ),
)

/** Formats that only an R reader can open. */
export const EXT_NEEDS_R_CONVERSION: ReadonlySet<string> = new Set(ENDINGS.needsR)

const ALL_ENDINGS: ReadonlySet<string> = new Set(endingsIn(ENDINGS))

function endingsIn(lists: unknown): string[] {
  return typeof lists === 'string' ? [lists] : Object.values(lists as object).flatMap(endingsIn)
}

/** Whether what follows a name's last point is an ending, rather than the "2" of "lesion v1.2". */
export function isKnownEnding(text: string): boolean {
  return ALL_ENDINGS.has(text.toLowerCase())
}

/** Recordings. */
export const TIPOS_DE_SINAL: ReadonlySet<ImageKind> = new Set<ImageKind>(['eeg', 'meg', 'fnirs'])

const COMPRESSION_TAILS = ['gz', 'bz2', 'xz', 'zst', 'zip']

/** Lower case, without the dot: one part, or two behind a compression suffix ("nii.gz"). */
export function detectExt(fileName: string): string {
  const name = fileName.toLowerCase()
  const dot = name.lastIndexOf('.')
  if (dot <= 0 || dot === name.length - 1) return ''
  const last = name.slice(dot + 1)
  if (!COMPRESSION_TAILS.includes(last)) return last
  const before = name.lastIndexOf('.', dot - 1)
  const first = name.slice(before + 1, dot)
  return before > 0 && first.length >= 1 && first.length <= 8 ? `${first}.${last}` : last
}

/**
 * "/d/sub-01_T1w.nii.gz" gives "/d/sub-01_T1w": so begin the names of what is made of a file.
 * @param only The one ending that goes, compressed or not; any other stays.
 */
export function withoutEnding(path: string, only = '[^./\\\\]*'): string {
  return path.replace(new RegExp(`(?<=[^/\\\\])\\.${only}(\\.gz)?$`, 'i'), '')
}

/** Whether it is one of the texts that lie with a dataset and have no extension. */
export function isNamedText(name: string): boolean {
  return /^(readme|changes|changelog|licen[cs]e)$/i.test(name)
}

/** What a path's name says of the kind of file. */
export function tipoDoCaminho(path: string): ImageKind {
  if (isConvertedSignal(path)) return 'eeg'
  const name = nameOf(path).toLowerCase()
  if (isNamedText(name)) return 'text'
  if (name.lastIndexOf('.') <= 0) return 'unknown'
  const parts = name.split('.')
  const pair = parts.length > 2 ? EXT_KIND.get(parts.slice(-2).join('.')) : undefined
  return pair ?? EXT_KIND.get(parts.at(-1)!) ?? 'unknown'
}

/** The header of a recording as conversions and analyses write it. */
export function isConvertedSignal(path: string): boolean {
  return nameOf(path) === 'sinal.json'
}

function nameOf(path: string): string {
  return path.split(/[\\/]/).at(-1)!
}

/** A filter of a file dialog; extensions without a dot, "*" for every file. */
export interface FileFilter {
  name: string
  extensions: string[]
}
