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

/** A filter of a file dialog; extensions without a dot, "*" for every file. */
export interface FileFilter {
  name: string
  extensions: string[]
}
