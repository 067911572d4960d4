import { promisify } from 'node:util'
import { constants, inflateRaw } from 'node:zlib'
import { createTurns, t } from '../../app'
import { type DataSet, findElement, isCapital, PastEndError, parseDataSet, parseMetaGroup } from './data-set'
import { tagText } from './elements'
import { type OpenFile, readAt } from './files'
import { TS_DEFLATED_LE, TS_EXPLICIT_BE, TS_EXPLICIT_LE, TS_IMPLICIT_LE } from './transfer-syntaxes'

export interface DicomHeader {
  dataSet: DataSet
  transferSyntaxUid: string
}

export const MIN_FILE_BYTES = 136
export const MAX_FILE_BYTES = 512 * 1024 * 1024

const FIRST_PROBE_BYTES = 32 * 1024
const MAX_PROBE_BYTES = 16 * FIRST_PROBE_BYTES
const MAX_INFLATED_BYTES = 16 * 1024 * 1024
const PREFIX_END = 132

/** Where the first part of one file after the other is read: making memory anew takes as long as reading. */
export class ProbeMemory {
  /** Grows when a header doesn't fit, because the others of a folder are about as long. */
  bytes = Buffer.allocUnsafeSlow(FIRST_PROBE_BYTES)
}

/**
 * Reads as much of a file as its header takes. Null when it isn't DICOM; `headerless` says whether it may
 * be so without the mark that DICOM files begin with. Use the answer before the memory is used again.
 */
export async function readHeader(
  file: OpenFile,
  headerless: boolean,
  memory = new ProbeMemory(),
): Promise<DicomHeader | null> {
  const { size } = file
  const bytes = await readAt(file, 0, Math.min(size, memory.bytes.length), memory.bytes)
  const prefixed = hasDicmPrefix(bytes)
  if (!prefixed && !(headerless && startsLikeDataSet(bytes))) return null
  try {
    return await parseBytes(bytes, size, prefixed)
  } catch (error) {
    if (!(error instanceof PastEndError) || error.neededBytes > size) throw error
    if (memory.bytes.length < MAX_PROBE_BYTES) {
      memory.bytes = Buffer.allocUnsafeSlow(MAX_PROBE_BYTES)
      return readHeader(file, headerless, memory)
    }
    // What only looks like DICOM, and a file of many gigabytes, are not searched any further.
    if (!prefixed || size > MAX_FILE_BYTES) throw error
    return inTurn(() => readLongHeader(file, Math.max(error.neededBytes, 16 * MAX_PROBE_BYTES)))
  }
}

async function readLongHeader(file: OpenFile, length: number): Promise<DicomHeader | null> {
  const { size } = file
  const bytes = await readAt(file, 0, Math.min(size, length))
  try {
    return await parseBytes(bytes, size, true)
  } catch (error) {
    if (!(error instanceof PastEndError) || error.neededBytes > size || bytes.length < length) throw error
    return readLongHeader(file, Math.max(error.neededBytes, 16 * length))
  }
}

/** One after the other, because each may fill half a gigabyte. */
const inTurn = createTurns()

function hasDicmPrefix(bytes: Buffer): boolean {
  return bytes.toString('latin1', PREFIX_END - 4, PREFIX_END) === 'DICM'
}

function startsLikeDataSet(bytes: Buffer): boolean {
  return bytes.length >= 16 && [0x0002, 0x0008].includes(bytes.readUInt16LE(0))
}

async function parseBytes(bytes: Buffer, size: number, prefixed: boolean): Promise<DicomHeader | null> {
  const meta = parseMetaGroup(bytes, prefixed ? PREFIX_END : 0)
  // Without a meta group, the two letters of the first type tell.
  const explicit = isCapital(bytes[meta.end + 4]!) && isCapital(bytes[meta.end + 5]!)
  const transferSyntaxUid = tagText(meta.dataSet, 'x00020010') || (explicit ? TS_EXPLICIT_LE : TS_IMPLICIT_LE)
  const dataSet =
    transferSyntaxUid === TS_DEFLATED_LE
      ? await parseDeflated(bytes, meta.end, size)
      : await parseDataSet(bytes, meta.end, size, {
          explicitVr: transferSyntaxUid !== TS_IMPLICIT_LE,
          littleEndian: transferSyntaxUid !== TS_EXPLICIT_BE,
        })
  const known = prefixed || findElement(dataSet, 'x00080018') || findElement(dataSet, 'x00280010')
  return known ? { dataSet, transferSyntaxUid } : null
}

/** The offsets of its elements are places in the inflated bytes. */
async function parseDeflated(bytes: Buffer, start: number, size: number): Promise<DataSet> {
  const inflated = await promisify(inflateRaw)(bytes.subarray(start), {
    finishFlush: constants.Z_SYNC_FLUSH, // takes what there is of a stream that goes on
    maxOutputLength: MAX_INFLATED_BYTES,
    chunkSize: MAX_PROBE_BYTES,
  }).catch(() => {
    throw new Error(t('erro.dicom.dados_danificados'))
  })
  const inflatedSize = bytes.length < size ? Infinity : inflated.length
  try {
    return await parseDataSet(inflated, 0, inflatedSize, { explicitVr: true, littleEndian: true })
  } catch (error) {
    throw error instanceof PastEndError ? new PastEndError(bytes.length + 1) : error
  }
}
