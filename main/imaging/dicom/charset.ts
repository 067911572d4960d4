import { TextDecoder } from 'node:util'

/** Where the characters of a text come from: the two halves of its byte values, 00–7F and 80–FF. */
interface Repertoire {
  /** Two-byte sets in the lower half; null for ASCII. */
  low: 'JIS X 0208' | 'JIS X 0212' | null
  /** Name of a decoder that knows ASCII too; null when the file declares nothing. */
  high: string | null
}

/** Decoders by the number in "ISO_IR 100" or "ISO 2022 IR 100". */
const BY_NUMBER: Record<string, string> = {
  13: 'shift_jis',
  58: 'gbk',
  100: 'windows-1252',
  101: 'iso-8859-2',
  109: 'iso-8859-3',
  110: 'iso-8859-4',
  126: 'iso-8859-7',
  127: 'iso-8859-6',
  138: 'iso-8859-8',
  144: 'iso-8859-5',
  148: 'windows-1254',
  149: 'euc-kr',
  166: 'windows-874',
  192: 'utf-8',
  203: 'iso-8859-15',
}

/** What an escape sequence changes, by its bytes after the escape character. */
const BY_ESCAPE: Record<string, Partial<Repertoire>> = {
  '(B': { low: null },
  '(J': { low: null },
  $B: { low: 'JIS X 0208' },
  '$@': { low: 'JIS X 0208' },
  '$(D': { low: 'JIS X 0212' },
  ')I': { high: BY_NUMBER[13] },
  '$)A': { high: BY_NUMBER[58] },
  '$)C': { high: BY_NUMBER[149] },
  '-A': { high: BY_NUMBER[100] },
  '-B': { high: BY_NUMBER[101] },
  '-C': { high: BY_NUMBER[109] },
  '-D': { high: BY_NUMBER[110] },
  '-F': { high: BY_NUMBER[126] },
  '-G': { high: BY_NUMBER[127] },
  '-H': { high: BY_NUMBER[138] },
  '-L': { high: BY_NUMBER[144] },
  '-M': { high: BY_NUMBER[148] },
  '-T': { high: BY_NUMBER[166] },
  '-b': { high: BY_NUMBER[203] },
}

const ESCAPE = /\x1b(\$?[()][ABCDIJ]|\$[B@]|-[A-HLMTb])/

/**
 * Text in the character sets that Specific Character Set (0008,0005) declares. `stored` has one character for
 * each byte.
 */
export function decodeText(stored: string, declared: string): string {
  const repertoire: Repertoire = { low: null, high: decoderOf(declared.split('\\')[0]!.trim()) }
  let decoded = ''
  // Pieces of text, each followed by the escape sequence that ends it.
  for (const [i, piece] of stored.split(ESCAPE).entries()) {
    if (i % 2 === 1) Object.assign(repertoire, BY_ESCAPE[piece])
    else decoded += decodePiece(Buffer.from(piece, 'latin1'), repertoire)
  }
  return decoded
}

function decoderOf(term: string): string | null {
  const number = /^ISO[ _-]?(?:2022[ _-])?IR[ _-]?(\d+)$/i.exec(term)?.[1]
  if (number) return BY_NUMBER[number] ?? null
  return /^GB(18030|K)$/i.test(term) ? 'gb18030' : null
}

function decodePiece(bytes: Buffer, { low, high }: Repertoire): string {
  if (low) return decode('euc-jp', inUpperHalf(bytes, low === 'JIS X 0212'))
  if (high) return decode(high, bytes)
  // Nothing declared: what reads as UTF-8 is hardly ever anything else.
  const text = decode('utf-8', bytes)
  return text.includes('\ufffd') ? decode('windows-1252', bytes) : text
}

/** The same characters as EUC-JP writes them, with a mark before each of the supplementary set. */
function inUpperHalf(bytes: Buffer, supplementary: boolean): Buffer {
  const moved: number[] = []
  for (let i = 0; i < bytes.length; i++) {
    const byte = bytes[i]!
    if (byte <= 0x20) {
      moved.push(byte) // a blank between words
      continue
    }
    if (supplementary) moved.push(0x8f)
    moved.push(byte | 0x80, bytes[++i]! | 0x80)
  }
  return Buffer.from(moved)
}

/** Making one takes longer than decoding a name. */
const decoders = new Map<string, TextDecoder>()

function decode(name: string, bytes: Buffer): string {
  const decoder = decoders.get(name) ?? new TextDecoder(name)
  decoders.set(name, decoder)
  return decoder.decode(bytes)
}
