import type { SignalRecording, SignalWindow, SignalWindowRequest } from '../../shared/signals'
import type { Refusal } from '../app'
import type { FileState } from './files'

/** What a header may hold; more channels than this mean that it is damaged. */
export const MAX_SIGNALS = 4096
export const MAX_ANNOTATIONS = 5000

/** What reads one kind of recording. */
export interface SignalReader {
  /** The header file of the recording to which a path belongs; null when the recording is of another kind. */
  resolve(path: string): Promise<string | null>
  parse(header: string): Promise<SignalSource>
  readWindow(source: SignalSource, request: SignalWindowRequest): Promise<SignalWindow>
  /** What to say of a failure that has no sentence of its own. */
  openFailed(error: unknown): Refusal
  windowFailed(error: unknown): Refusal
}

/** A recording whose header was read, and the way to its samples: what the reader of a format gives. */
export interface SignalSource {
  recording: SignalRecording
  /** All that it was made from, as it was before it was read; the missing ones that would have been read too. */
  files: FileState[]
  /** Pushes the samples of each plan into its decimator. */
  read(plans: WindowPlan[]): Promise<void>
}

/** The samples that one channel has in a window, and the decimator that takes them in their order. */
export interface WindowPlan<D extends Decimator = Decimator> {
  index: number
  label: string
  startSample: number
  count: number
  decimator: D
}

export interface Decimator {
  pushRun(values: Float64Array | Float32Array): void
}
