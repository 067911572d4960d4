import { isUtf8 } from 'node:buffer'
import type { FileHandle } from 'node:fs/promises'
import { messageOf } from '../../../shared/result'
import type { SignalAnnotation } from '../../../shared/signals'
import { log } from '../../app'
import { findPauses, placeMarkers } from '../clock'
import { parseNumberField } from '../fields'
import { MAX_ANNOTATIONS } from '../source'
import type { EdfHeader } from './header'
import { readRanges } from './records'

const MAX_ANNOTATION_RECORDS = 100_000
/** Time stamps are rounded: less than this is no pause. */
const LEAST_PAUSE_SECONDS = 1e-3

/** A list of a time and texts, separated by bytes of their own. Zero bytes end it and fill the space left. */
const TAL_END = '\0'
const TAL_FIELD = '\x14'
const TAL_DURATION = '\x15'

export interface EdfAnnotations {
  /** At the samples of their moment, and one for each pause. */
  annotations: SignalAnnotation[]
  /** Where in the recording the reading ended, when not all of them are here. */
  readUntilSeconds?: number
}

export async function readEdfAnnotations(file: FileHandle, header: EdfHeader): Promise<EdfAnnotations> {
  const { recordDurationSeconds, isDiscontinuous } = header
  const { notes, clocks, records } = await scanRecords(file, header)
  // Without pauses, the samples of the first record tell the time of all others.
  const starts = isDiscontinuous ? clocks : clocks.slice(0, 1)

  const clock = { starts, seconds: recordDurationSeconds }
  const all = [...findPauses(clock, LEAST_PAUSE_SECONDS), ...placeMarkers(notes, clock)].sort(
    (a, b) => a.onset - b.onset,
  )
  const annotations = all.slice(0, MAX_ANNOTATIONS)
  if (annotations.length < all.length) return { annotations, readUntilSeconds: annotations.at(-1)!.onset }
  return records < header.recordCount
    ? { annotations, readUntilSeconds: records * recordDurationSeconds }
    : { annotations }
}

/** The texts with their times, and the time stamps of the records, as far as both could be read. */
async function scanRecords(file: FileHandle, header: EdfHeader) {
  const count = Math.min(header.recordCount, MAX_ANNOTATION_RECORDS)
  const ranges = header.signals
    .filter(({ isAnnotation, samplesPerRecord }) => isAnnotation && samplesPerRecord > 0)
    .map((signal) => ({ signal, startSample: 0, count: count * signal.samplesPerRecord }))
  const notes: SignalAnnotation[] = []
  const clocks: number[] = []
  if (!ranges.length) return { notes, clocks, records: header.recordCount }
  try {
    for await (const parts of readRanges(file, header, ranges)) {
      for (const { range, bytes } of parts) {
        const lists = decodeTalBlock(bytes)
        if (range === ranges[0]) {
          const stamp = lists.find(({ texts }) => texts.length > 1 && !texts[0])?.onset
          clocks.push(stamp ?? (clocks.length ? clocks.at(-1)! + header.recordDurationSeconds : 0))
        }
        for (const { onset, duration, texts } of lists) {
          for (const label of texts) if (label) notes.push({ onset, duration, label })
        }
      }
      if (notes.length > MAX_ANNOTATIONS) break
    }
  } catch (error) {
    log.warn('[sinais] Os marcadores não puderam ser lidos até o fim:', messageOf(error))
  }
  return { notes, clocks, records: clocks.length }
}

function decodeTalBlock(bytes: Buffer) {
  let end = bytes.length
  while (end > 0 && bytes[end - 1] === 0) end--
  return textOf(bytes.subarray(0, end))
    .split(TAL_END)
    .flatMap((list) => {
      const [timing, ...texts] = list.split(TAL_FIELD)
      const [onsetText, durationText] = timing!.split(TAL_DURATION)
      const onset = parseNumberField(onsetText)
      if (onset === undefined || !/^[+-]/.test(timing!)) return []
      const duration = Math.max(0, parseNumberField(durationText) ?? 0)
      return { onset, duration, texts: texts.map((text) => text.trim()) }
    })
}

/** Older recorders write Latin-1 where UTF-8 belongs. */
function textOf(bytes: Buffer): string {
  return bytes.toString(isUtf8(bytes) ? 'utf8' : 'latin1')
}
