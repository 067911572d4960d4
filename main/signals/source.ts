import type { SignalRecording } from '../../shared/signals'
import type { MinMaxDecimator } from './decimator'
import type { FileState } from './files'

/** What a header may hold; more channels than this mean that it is damaged. */
export const MAX_SIGNALS = 4096
export const MAX_ANNOTATIONS = 5000

/** A recording whose header was read, and the way to its samples: what the reader of a format gives. */
export interface SignalSource {
  recording: SignalRecording
  /** All that it was made from, as it was before it was read; the missing ones that would have been read too. */
  files: FileState[]
  /** Pushes the samples of each plan into its decimator. */
  read(plans: WindowPlan[]): Promise<void>
}

/** The samples that one channel has in a window, and the decimator that takes them in their order. */
export interface WindowPlan {
  index: number
  label: string
  startSample: number
  count: number
  decimator: MinMaxDecimator
}
