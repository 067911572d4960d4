import { type FileHandle, open, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { pipeline } from 'node:stream'
import { createGunzip } from 'node:zlib'
import { NIFTI_MAX_BYTES } from '../../../shared/constants'
import { messageOf } from '../../../shared/result'
import { codeOf, formatSize, pause, Refusal, readAt, t } from '../../app'
import { accessError, emptyError, READER_TEXTS, type SourceTexts } from './source-texts'

const GZIP_HEAD_BYTES = 256 * 1024

/** Small enough that other file work gets its turn in the thread pool. */
const STEP_BYTES = 1024 * 1024

/** Deflate cannot pack its output more tightly than this. */
const MOST_GZIP_RATIO = 1032

export interface FileStatus {
  size: number
  modifiedMs: number
}

export async function statusOf(path: string, texts: SourceTexts = READER_TEXTS): Promise<FileStatus> {
  const found = await stat(path).catch((error) => {
    throw accessError(error, path, 'STAT_FAILED', texts)
  })
  if (!found.isFile()) throw new Refusal('NOT_A_FILE', texts.notAFile(basename(path)))
  return { size: found.size, modifiedMs: found.mtimeMs }
}

/**
 * Read beyond what is needed: enough to come to the end of an ordinary file, where gzip keeps the checksum,
 * and far too little for what a small file may inflate to.
 */
const SPARE_BYTES = 1024 * 1024

/**
 * The content, inflated when it is gzip, whatever the name says. What lies far beyond the `needed` bytes is
 * left alone. `beforeHolding` hears how much memory the content is about to take.
 */
export async function readMaybeGzipped(
  path: string,
  size: number,
  needed = Infinity,
  beforeHolding: (bytes: number) => void = () => {},
): Promise<Buffer> {
  if (size > NIFTI_MAX_BYTES) {
    throw new Refusal(
      'TOO_LARGE',
      t('erro.nifti.grande_demais', { tamanho: formatSize(size), limite: formatSize(NIFTI_MAX_BYTES) }),
    )
  }
  if (size === 0) throw emptyError(path, READER_TEXTS)
  const enough = needed + SPARE_BYTES
  return reading(path, READER_TEXTS, async (file) => {
    const start = await readAt(file, 0, Buffer.alloc(Math.min(size, 3)))
    if (!isGzip(start)) {
      const length = Math.min(size, enough)
      beforeHolding(length)
      return readAt(file, 0, Buffer.allocUnsafeSlow(length))
    }
    // A gzip file ends with its length, or with that of its last piece when it has several: a good hint.
    const end = await readAt(file, Math.max(size - 4, 0), Buffer.alloc(4))
    const declared = end.length === 4 ? end.readUInt32LE() : 0
    if (needed > NIFTI_MAX_BYTES && needed <= size * MOST_GZIP_RATIO) throw tooLarge()
    const expected = Math.min(Math.max(declared, size), size * MOST_GZIP_RATIO, enough, NIFTI_MAX_BYTES)
    beforeHolding(expected)
    return inflate(file, expected, enough, basename(path))
  })
}

/** The start of a file: as stored, or up to `needed` inflated bytes when it is gzip. */
export async function readHeadMaybeGzipped(
  path: string,
  needed: number,
  texts: SourceTexts = READER_TEXTS,
): Promise<Buffer> {
  const { size } = await statusOf(path, texts)
  if (size === 0) throw emptyError(path, texts)
  const head = await reading(path, texts, (file) =>
    readAt(file, 0, Buffer.alloc(Math.min(size, GZIP_HEAD_BYTES))),
  )
  return isGzip(head) ? gunzipHead(head, needed, texts) : head
}

async function gunzipHead(compressed: Buffer, needed: number, texts: SourceTexts): Promise<Buffer> {
  const gunzip = createGunzip({ chunkSize: 1024 })
  gunzip.end(compressed)
  const pieces: Buffer[] = []
  let length = 0
  try {
    // Leaving the loop discards the inflater, and with it the complaint that the head ends mid-stream.
    for await (const piece of gunzip) {
      pieces.push(piece)
      length += piece.length
      if (length >= needed) break
    }
  } catch (error) {
    throw new Refusal('GZIP_FAILED', texts.headNotInflated(messageOf(error)))
  }
  return Buffer.concat(pieces, Math.min(length, needed))
}

async function reading<T>(
  path: string,
  texts: SourceTexts,
  work: (file: FileHandle) => Promise<T>,
): Promise<T> {
  let file: FileHandle | undefined
  try {
    file = await open(path)
    return await work(file)
  } catch (error) {
    if (!(error instanceof Error && 'syscall' in error)) throw error
    throw accessError(error, path, 'READ_FAILED', texts)
  } finally {
    await file?.close().catch(() => {})
  }
}

function isGzip(bytes: Buffer): boolean {
  return bytes.length > 2 && bytes[0] === 0x1f && bytes[1] === 0x8b
}

async function inflate(file: FileHandle, expected: number, enough: number, name: string): Promise<Buffer> {
  // An inflater writes on in the same memory while there is room: with room for all, nothing is copied.
  const chunkSize = Math.max(expected, STEP_BYTES) + 1
  const pieces: Buffer[] = []
  let length = 0
  try {
    const stored = file.createReadStream({ start: 0, highWaterMark: STEP_BYTES / 4, autoClose: false })
    // What goes wrong reaches the loop. Leaving it early ends both streams, which is no failure.
    for await (const piece of pipeline(stored, createGunzip({ chunkSize }), () => {})) {
      pieces.push(piece)
      length += piece.length
      if (length > NIFTI_MAX_BYTES) throw tooLarge()
      if (length >= enough) break
    }
  } catch (error) {
    const damaged = codeOf(error)?.startsWith('Z_')
    if (!damaged) throw error
    throw new Refusal('GZIP_FAILED', t('erro.nifti.gz_danificado', { nome: name }))
  }
  return joined(pieces, length)
}

function tooLarge(): Refusal {
  return new Refusal(
    'TOO_LARGE',
    t('erro.nifti.descompactado_grande', { limite: formatSize(NIFTI_MAX_BYTES) }),
  )
}

async function joined(pieces: Buffer[], length: number): Promise<Buffer> {
  const first = pieces[0] ?? Buffer.alloc(0)
  let end = first.byteOffset
  const adjoin = pieces.every((piece) => {
    const follows = piece.buffer === first.buffer && piece.byteOffset === end
    end += piece.length
    return follows
  })
  if (adjoin) return Buffer.from(first.buffer as ArrayBuffer, first.byteOffset, length)
  const content = Buffer.allocUnsafeSlow(length)
  let at = 0
  for (const piece of pieces) {
    for (let from = 0; from < piece.length; from += 16 * STEP_BYTES) {
      at += piece.copy(content, at, from, from + 16 * STEP_BYTES)
      await pause.ifDue()
    }
  }
  return content
}
