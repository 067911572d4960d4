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

export interface SignalRecording {
  filePath: string
  format: 'edf' | 'bdf' | 'brainvision' | 'snirf' | 'canonico'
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
