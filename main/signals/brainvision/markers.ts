import type { SignalAnnotation } from '../../../shared/signals'
import { localTime, parseIntegerField } from '../fields'
import { MAX_ANNOTATIONS } from '../source'
import { type Section, splitValue } from './ini'

export interface BrainVisionMarkers {
  annotations: SignalAnnotation[]
  startDateTime: string | null
  /** Whether there are more than a recording may have. */
  isCut: boolean
}

/** Each value is a type, a description, the position and size in samples, a channel and perhaps a date. */
export function parseBrainVisionMarkers(section: Section, samplingRate: number): BrainVisionMarkers {
  const annotations: SignalAnnotation[] = []
  let startDateTime: string | null = null
  for (const [key, value] of section) {
    if (!/^mk\d+$/.test(key)) continue
    const [type = '', description = '', position, size, , date] = splitValue(value).map((part) => part.trim())
    startDateTime ??= parseBrainVisionTimestamp(date)
    const sample = parseIntegerField(position) ?? 0
    const samples = parseIntegerField(size) ?? 0
    const label = [type, description].filter(Boolean).join('/')
    if (sample < 1 || !label) continue
    const duration = samples > 1 ? samples / samplingRate : 0
    annotations.push({ onset: (sample - 1) / samplingRate, duration, label })
  }
  const kept = annotations.slice(0, MAX_ANNOTATIONS).sort((a, b) => a.onset - b.onset)
  return { annotations: kept, startDateTime, isCut: kept.length < annotations.length }
}

function parseBrainVisionTimestamp(text = ''): string | null {
  const digits = /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)/.exec(text)?.slice(1)
  return digits ? localTime(...(digits as Parameters<typeof localTime>)) : null
}
