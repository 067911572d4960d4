import type { JobState } from '../../shared/jobs'
import type { TagVariant } from './kit/Tag'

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

/** How the state of a run is named and marked. */
export const ESTADO_JOB = {
  pending: { label: 'laboratorio.estado.pending', variant: 'warn' },
  running: { label: 'laboratorio.estado.running', variant: 'violet' },
  succeeded: { label: 'laboratorio.estado.succeeded', variant: 'ok' },
  failed: { label: 'laboratorio.estado.failed', variant: 'err' },
  canceled: { label: 'laboratorio.estado.canceled', variant: undefined },
} as const satisfies Record<JobState, { label: string; variant: TagVariant | undefined }>
