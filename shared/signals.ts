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
