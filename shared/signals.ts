import type { ENDINGS } from './files'

export interface SignalChannel {
  label: string
  unit: string
  samplingRate: number
  index: number
  type: string
  /** x, y, z in millimetres. */
  position?: [number, number, number]
}

export interface SignalAnnotation {
  onset: number
  duration: number
  label: string
}

/** Of recordings that the application reads itself. */
export type RecordingFormat = keyof typeof ENDINGS.recording

export interface SignalRecording {
  filePath: string
  /** "canonico" is what a conversion or an analysis wrote. */
  format: RecordingFormat | 'canonico'
  patient: string
  recording: string
  startDateTime: string | null
  durationSeconds: number
  channels: SignalChannel[]
  annotations: SignalAnnotation[]
  sampleCountPerChannel: number[]
  /** Sentences in the user's language, when there is something to know about what was read. */
  avisos?: string[]
}

/** In samples: 0.57 s at 100 Hz are 57 samples, and 56.99999999999999 in arithmetic. */
const ROUNDING = 1e-6

/** The samples of a stretch of time, of which the first may have begun before. */
export function samplesWithin(
  samplingRate: number,
  startSeconds: number,
  durationSeconds: number,
): { first: number; end: number } {
  return {
    first: Math.floor(startSeconds * samplingRate + ROUNDING),
    end: Math.ceil((startSeconds + durationSeconds) * samplingRate - ROUNDING),
  }
}

export interface SignalWindowRequest {
  path: string
  startSeconds: number
  durationSeconds: number
  channels: number[]
  maxPoints: number
  /** Its lines are answered in the place of the channels. */
  montage?: SignalMontage
}

/** Lines made of channels, worked out on every sample before they are thinned. */
export interface SignalMontage {
  lines: MontageLine[]
  /** The channels whose mean is the common average. */
  average: WeighedChannel[]
  filters: DisplayFilters
}

export interface MontageLine {
  /** The channel that it shows, in whose unit it is. */
  index: number
  /** What is taken off it. */
  less: WeighedChannel | { index: 'average'; times: number } | null
  isFiltered: boolean
}

/** Channels in millivolts and in microvolts meet in one unit. */
export interface WeighedChannel {
  index: number
  times: number
}

/** Only for the eye: the recording stays as it is. Frequencies in Hz; null is off. */
export interface DisplayFilters {
  passaAlta: number | null
  passaBaixa: number | null
  /** Of the mains, whose harmonics go as well. */
  notch: number | null
}

export interface SignalWindowChannel {
  index: number
  label: string
  data: Float32Array
  min: number
  max: number
}

export interface SignalWindow {
  startSeconds: number
  durationSeconds: number
  channels: SignalWindowChannel[]
  samplingRate: number
}
