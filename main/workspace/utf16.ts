import { pause } from '../app'

const PIECE_BYTES = 2 ** 20

/** The text of a file as UTF-8 where its first bytes say that it is UTF-16, as Excel and Notepad write it. */
export async function utf8Of(bytes: Buffer): Promise<Buffer> {
  const mark = bytes.length > 1 ? bytes.readUInt16BE() : 0
  const encoding = mark === 0xfffe ? 'utf-16le' : mark === 0xfeff ? 'utf-16be' : null
  if (!encoding) return bytes
  const decoder = new TextDecoder(encoding)
  const pieces: Buffer[] = []
  for (let i = 0; i < bytes.length; i += PIECE_BYTES) {
    // What a cut leaves of the last character stays away.
    pieces.push(Buffer.from(decoder.decode(bytes.subarray(i, i + PIECE_BYTES), { stream: true })))
    await pause.ifDue()
  }
  return Buffer.concat(pieces)
}
