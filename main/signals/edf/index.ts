/*
 * Opens an EDF or BDF recording by path and returns its description along with a reader for
 * windows of samples. Headers and annotations are read once, under one handle; the parsed header
 * then lives on in the `read` closure, which asks for a handle again on each call. Unusable
 * headers end in a Refusal, while shortfalls that still leave something to show become notices.
 */
import { basename } from 'node:path'
import { inferChannelType } from '../../../shared/channel-types'
import type { SignalRecording } from '../../../shared/signals'
import { log, readAt } from '../../app'
import { statFile } from '../files'
import { markersEndAt, shorterThanDeclared } from '../notices'
import { withHandle } from '../open-files'
import type { SignalSource } from '../source'
import { type EdfAnnotations, readEdfAnnotations } from './annotations'
import {
  type EdfHeader,
  FIXED_HEADER_BYTES,
  parseEdfSignals,
  parseFixedHeader,
  placeRecords,
  signalHeaderBytes,
} from './header'
import { readSamples } from './samples'

/** EDF and BDF, with the markers and pauses of EDF+ and BDF+. */
export async function parseEdfOrBdf(path: string): Promise<SignalSource> {
  const file = await statFile(path)
  return withHandle(file, async (handle) => {
    const fixed = parseFixedHeader(await readAt(handle, 0, Buffer.alloc(FIXED_HEADER_BYTES)))
    // The signal count from the fixed header sizes this second read: 256 bytes a signal, so 20
    // signals take 5120.
    const described = Buffer.alloc(signalHeaderBytes(fixed.signalCount))
    const signals = parseEdfSignals(await readAt(handle, FIXED_HEADER_BYTES, described), fixed)
    // Refuses a record duration of 0 and a file without one whole record, so `describe` can divide
    // by the duration.
    const header = placeRecords(fixed, signals, file.size)
    return {
      recording: describe(path, header, await readEdfAnnotations(handle, header)),
      files: [file],
      read: (plans) => withHandle(file, (data) => readSamples(data, header, plans)),
    }
  })
}

function describe(path: string, header: EdfHeader, markers: EdfAnnotations): SignalRecording {
  const { recordCount, recordDurationSeconds } = header
  const types = inferChannelType(header.signals.map(({ label }) => label))
  // When empty, it leaves no key in the result: spreading the 0 of `avisos.length` adds nothing.
  const avisos = noticesOf(path, header, markers)
  return {
    filePath: path,
    format: header.format,
    patient: header.patient,
    recording: header.recording,
    startDateTime: header.startDateTime,
    durationSeconds: recordCount * recordDurationSeconds,
    channels: header.signals.map((signal, index) => ({
      label: signal.label || `Canal ${index + 1}`,
      unit: signal.isAnnotation ? '' : signal.physicalDimension,
      samplingRate: signal.samplesPerRecord / recordDurationSeconds,
      index,
      type: types[index]!,
    })),
    annotations: markers.annotations,
    sampleCountPerChannel: header.signals.map(({ samplesPerRecord }) => samplesPerRecord * recordCount),
    ...(avisos.length && { avisos }),
  }
}

function noticesOf(path: string, header: EdfHeader, { readUntilSeconds }: EdfAnnotations): string[] {
  const { declaredRecords = 0, recordCount, recordDurationSeconds } = header
  const avisos: string[] = []
  // A declared count of -1 or none never gets in here. With 100 declared records of 10 s and 60
  // present, the notice is given 1000 and 600 seconds.
  if (declaredRecords > recordCount) {
    log.warn(`[sinais] ${basename(path)} anuncia ${declaredRecords} registros e contém ${recordCount}.`)
    avisos.push(
      shorterThanDeclared(declaredRecords * recordDurationSeconds, recordCount * recordDurationSeconds),
    )
  }
  if (readUntilSeconds !== undefined) avisos.push(markersEndAt(readUntilSeconds))
  return avisos
}
