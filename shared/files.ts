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

const EXTENSIONS_BY_KIND: Partial<Record<ImageKind, string>> = {
  nifti: 'nii nii.gz hdr img gz mgh mgz nrrd nhdr mnc',
  dicom: 'dcm dicom ima',
  eeg: 'edf bdf vhdr eeg vmrk set fdt cnt bdfz nwb mefd',
  meg: 'fif ds res4 meg4 sqd con',
  fnirs: 'snirf nirs wl1 wl2',
  surface: 'gii surf pial white inflated sphere curv annot',
  tract: 'trk tck',
  raster: 'png jpg jpeg gif bmp webp tif tiff svg',
  table: 'tsv csv',
  json: 'json ipynb',
  text: 'txt md rst log bval bvec par yml yaml cff r rmd qmd py m jl sh bat',
  archive: 'zip tar xz',
}

/** From a lower-case extension without its dot to the kind of file. */
export const EXT_KIND: ReadonlyMap<string, ImageKind> = new Map(
  Object.entries(EXTENSIONS_BY_KIND).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension): [string, ImageKind] => [extension, kind as ImageKind]),
  ),
)

/** Formats that only an R reader can open. */
export const EXT_NEEDS_R_CONVERSION: ReadonlySet<string> = new Set(
  (
    'set fdt cnt nwb fif ds res4 meg4 sqd con snirf nirs wl1 wl2 gii surf pial white inflated sphere ' +
    'curv annot mgh mgz nrrd nhdr mnc tif tiff'
  ).split(' '),
)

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
