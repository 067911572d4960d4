/*
 * Cuts one compressed picture out of bytes that may hold several. Each is followed segment by
 * segment to its end, and the search for the next start resumes there, so that start markers
 * inside a segment's content are not counted.
 */
import { t } from '../../app'
import { type Codec, EOI, nextSegment, SOI } from './segments'

const START = Buffer.from([0xff, SOI])

/**
 * The bytes of the picture with this number, from 0. The fragments of a DICOM file may hold several, with other
 * bytes around them.
 */
export async function selectPicture(data: Uint8Array, index: number, codec: Codec): Promise<Buffer> {
  const bytes = Buffer.from(data.buffer, data.byteOffset, data.length)
  const wanted = Math.max(0, index)
  let selected: Buffer | null = null
  let total = 0
  for (let start = bytes.indexOf(START); start >= 0; total++) {
    const end = await findPictureEnd(bytes, start, codec)
    // A view of the caller's memory, not a copy. The loop goes on so that the error can tell the
    // total.
    if (total === wanted) selected = bytes.subarray(start, end)
    start = bytes.indexOf(START, end)
  }
  if (total > 0 && !selected) {
    throw new Error(t(`erro.${codec}.quadro_ausente`, { indice: wanted + 1, total }))
  }
  if (!selected || selected.length < 4) throw new Error(t(`erro.${codec}.sem_soi`))
  return selected
}

async function findPictureEnd(data: Buffer, start: number, codec: Codec): Promise<number> {
  let at = start + 2
  for (;;) {
    const segment = await nextSegment(data, at, codec)
    if (!segment) return data.length
    at = segment.end
    if (segment.marker === EOI || segment.marker === SOI) return at
  }
}
