import { createReadStream } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { crc32, createDeflateRaw } from 'node:zlib'

const PIECE_BYTES = 256 * 1024
/** Records and the directory. */
const ROOM_FOR_THE_REST = 64 * 1024 * 1024
const VERSION = 20
/** The sizes stand behind the data; names are UTF-8. */
const FLAGS = 0x0808
const DEFLATE = 8

interface ZipMember {
  nome: Buffer
  hora: number
  data: number
  crc: number
  comprimidos: number
  originais: number
  deslocamento: number
}

/**
 * Writes a ZIP archive of files of any size, one member after the other. What doesn't fit into the format, which has
 * 32 bits for a size, fails instead of being cut.
 */
export class EscritorZip {
  private readonly file: Promise<FileHandle>
  private readonly members: ZipMember[] = []
  private offset = 0

  constructor(path: string) {
    this.file = open(path, 'w')
    // The first member that needs the file tells it.
    this.file.catch(() => {})
  }

  /** Whether a member of that size leaves room for the rest, however little it shrinks. */
  fits(bytes: number): boolean {
    return this.offset + bytes * 1.001 + ROOM_FOR_THE_REST < 2 ** 32
  }

  async acrescentar(nome: string, source: Iterable<Uint8Array> | AsyncIterable<Uint8Array>): Promise<void> {
    const membro: ZipMember = {
      nome: Buffer.from(nome),
      ...nowInDos(),
      crc: 0,
      comprimidos: 0,
      originais: 0,
      deslocamento: this.offset,
    }
    await this.escrever(bytesOf([4, 0x04034b50], ...fieldsOf({ ...membro, crc: 0 })), membro.nome)
    await pipeline(
      source,
      async function* (pieces) {
        for await (const piece of pieces) {
          membro.crc = crc32(piece, membro.crc)
          membro.originais += piece.length
          yield piece
        }
      },
      createDeflateRaw({ level: 6, chunkSize: PIECE_BYTES }),
      async (compressed: AsyncIterable<Uint8Array>) => {
        for await (const piece of compressed) {
          await this.escrever(piece)
          membro.comprimidos += piece.length
        }
      },
    )
    const { crc, comprimidos, originais } = membro
    await this.escrever(bytesOf([4, 0x08074b50], [4, crc], [4, comprimidos], [4, originais]))
    this.members.push(membro)
  }

  /** Without it, what was written is no archive. */
  async fechar(): Promise<void> {
    const start = this.offset
    for (const membro of this.members) {
      const rest: Field[] = [
        [2, 0],
        [2, 0],
        [2, 0],
        [4, 0],
        [4, membro.deslocamento],
      ]
      const entry = bytesOf([4, 0x02014b50], [2, VERSION], ...fieldsOf(membro), ...rest)
      await this.escrever(entry, membro.nome)
    }
    const count = this.members.length
    const place: Field[] = [
      [4, this.offset - start],
      [4, start],
    ]
    await this.escrever(bytesOf([4, 0x06054b50], [2, 0], [2, 0], [2, count], [2, count], ...place, [2, 0]))
    await (await this.file).close()
  }

  /** After a failure. The file stays, and is none that any tool opens. */
  async destruir(): Promise<void> {
    await this.file.then((file) => file.close()).catch(() => {})
  }

  private async escrever(...pieces: Uint8Array[]): Promise<void> {
    const file = await this.file
    for (const piece of pieces) {
      await file.writeFile(piece)
      this.offset += piece.length
    }
  }
}

/** Opened only when it is read, so that a failure finds somebody to tell. */
export async function* piecesOf(path: string): AsyncGenerator<Uint8Array> {
  yield* createReadStream(path, { highWaterMark: PIECE_BYTES })
}

type Field = [width: 2 | 4, value: number]

/** Throws when a value needs more than its width. */
function bytesOf(...fields: Field[]): Buffer {
  const bytes = Buffer.alloc(fields.reduce((sum, [width]) => sum + width, 0))
  let at = 0
  for (const [width, value] of fields) at = bytes.writeUIntLE(value, at, width)
  return bytes
}

/** What a member's own header and its entry in the directory have in common. */
function fieldsOf({ hora, data, crc, comprimidos, originais, nome }: ZipMember): Field[] {
  return [
    [2, VERSION],
    [2, FLAGS],
    [2, DEFLATE],
    [2, hora],
    [2, data],
    [4, crc],
    [4, comprimidos],
    [4, originais],
    [2, nome.length],
    [2, 0],
  ]
}

/** The local time in steps of two seconds, and the date since 1980. */
function nowInDos(): { hora: number; data: number } {
  const now = new Date()
  return {
    hora: now.getHours() * 2048 + now.getMinutes() * 32 + Math.floor(now.getSeconds() / 2),
    data: Math.max(0, now.getFullYear() - 1980) * 512 + (now.getMonth() + 1) * 32 + now.getDate(),
  }
}
