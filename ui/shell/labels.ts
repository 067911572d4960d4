/** Short names of the BIDS modalities, the same in every language. */
export const MODALITY_LABEL = {
  anat: 'ANAT',
  func: 'FUNC',
  dwi: 'DWI',
  fmap: 'FMAP',
  perf: 'PERF',
  eeg: 'EEG',
  ieeg: 'iEEG',
  meg: 'MEG',
  pet: 'PET',
  nirs: 'fNIRS',
  beh: 'BEH',
  micr: 'MICR',
} as const satisfies Record<string, string>
export type Modality = keyof typeof MODALITY_LABEL

/** The orders that a search of public datasets offers. */
export const SORT_OPTIONS = [
  { value: 'newest' },
  { value: 'oldest' },
  { value: 'activity' },
  { value: 'relevance' },
] as const
export type SortOrder = (typeof SORT_OPTIONS)[number]['value']

/** The name of an operating system, by the code that Node.js gives it. */
export function platformName(platform: string): string | undefined {
  return new Map([
    ['darwin', 'macOS'],
    ['win32', 'Windows'],
    ['linux', 'Linux'],
  ]).get(platform)
}
