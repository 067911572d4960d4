/**
 * Reads the packages in which models come. Node.js unpacks their members; a library would add the list of these, and their names
 * and sizes have to be checked here in any case, before anything is written.
 */

import { type FileHandle, open } from 'node:fs/promises'
import { pipeline, type Readable } from 'node:stream'
import { crc32, createInflateRaw } from 'node:zlib'
import { codeOf, Refusal, readAt, t } from '../app'
import { writeHashed } from './write-hashed'

const MAX_MEMBROS_DO_PACOTE = 4096
const TETO_DESCOMPACTADO_BYTES = 2 * 1024 ** 3
const RAZAO_MAXIMA_DE_EXPANSAO = 1000
const MAX_NAME_LENGTH = 1024

const END_SIGNATURE = 0x06054b50
const END_BYTES = 22
const MAX_COMMENT_BYTES = 0xffff
const ENTRY_SIGNATURE = 0x02014b50
const ENTRY_BYTES = 46
const LOCAL_SIGNATURE = 0x04034b50
const LOCAL_BYTES = 30
/** Values that stand in the 64-bit records instead. */
const ZIP64_COUNT = 0xffff
const ZIP64_VALUE = 0xffffffff

const STORED = 0
const DEFLATED = 8
const PIECE_BYTES = 1024 * 1024

export interface ModelPackageMember {
  /** Its path, cleaned by `nomeDeMembroSeguro`. */
  nome: string
  metodo: number
  comprimidos: number
  /** The size that the archive declares. */
  originais: number
  crc: number
  deslocamentoLocal: number
}

/**
 * The members of a ZIP archive by path, none of them unpacked. One entry that is damaged, leaves the archive's folder
 * or would unpack to far too much refuses the whole archive. `pacote` is its name for the user.
 */
export async function lerMembrosDoPacote(
  path: string,
  pacote: string,
): Promise<Map<string, ModelPackageMember>> {
  const file = await open(path, 'r')
  try {
    const { count, directory } = await readDirectory(file, pacote)
    return parseEntries(directory, count, pacote)
  } finally {
    await file.close()
  }
}

/** Unpacks one member into a new file, proves it by the archive's size and checksum, and answers its SHA-256. */
export async function extrairMembro(
  path: string,
  pacote: string,
  member: ModelPackageMember,
  destination: string,
  signal: AbortSignal,
  progress: (written: number) => void,
): Promise<string> {
  const { nome: membro, metodo, comprimidos, originais } = member
  if (metodo !== STORED && metodo !== DEFLATED) {
    throw refuse('pacote-metodo', t('erro.modelos.pacote_membro_metodo', { pacote, membro, metodo }))
  }
  const wrongSize = (obtido: number) =>
    refuse(
      'pacote-membro-tamanho',
      t('erro.modelos.pacote_membro_tamanho', { pacote, membro, esperado: originais, obtido }),
    )
  const damaged = () => refuse('pacote-membro-crc', t('erro.modelos.pacote_membro_crc', { pacote, membro }))

  const file = await open(path, 'r')
  let crc = 0
  let bytes = 0
  async function* checked(pieces: Iterable<Buffer> | AsyncIterable<Buffer>): AsyncIterable<Buffer> {
    for await (const piece of pieces) {
      bytes += piece.length
      if (bytes > originais) throw wrongSize(bytes)
      crc = crc32(piece, crc)
      yield piece
    }
  }
  try {
    const start = await findData(file, member, pacote)
    const pieces = comprimidos > 0 ? unpack(file, start, member) : []
    const sha256 = await writeHashed(checked(pieces), destination, signal, progress)
    if (bytes !== originais) throw wrongSize(bytes)
    if (crc !== member.crc) throw damaged()
    return sha256
  } catch (error) {
    // The platform's words for spoiled data tell a researcher nothing.
    throw codeOf(error)?.startsWith('Z_') ? damaged() : error
  } finally {
    await file.close()
  }
}

/** The path with "/" between its parts and nothing superfluous; null when it could lead out of a folder. */
export function nomeDeMembroSeguro(raw: string): string | null {
  if (raw.length > MAX_NAME_LENGTH || raw.includes('\0')) return null
  const path = raw.replaceAll('\\', '/')
  if (path.startsWith('/') || /^[a-z]:/i.test(path)) return null
  const parts = path.split('/').filter((part) => part !== '' && part !== '.')
  return parts.length === 0 || parts.includes('..') ? null : parts.join('/')
}

async function readDirectory(file: FileHandle, pacote: string) {
  const { size } = await file.stat()
  const tailBytes = Math.min(size, END_BYTES + MAX_COMMENT_BYTES)
  const tail = await readAt(file, size - tailBytes, Buffer.alloc(tailBytes))
  let at = tail.length - END_BYTES
  while (at >= 0 && tail.readUInt32LE(at) !== END_SIGNATURE) at--
  if (at < 0) throw refuse('pacote-ilegivel', t('erro.modelos.pacote_sem_diretorio', { pacote }))

  const count = tail.readUInt16LE(at + 10)
  const bytes = tail.readUInt32LE(at + 12)
  const offset = tail.readUInt32LE(at + 16)
  if (count === ZIP64_COUNT || bytes === ZIP64_VALUE || offset === ZIP64_VALUE) throw zip64(pacote)
  if (count > MAX_MEMBROS_DO_PACOTE) {
    const values = { pacote, membros: count, limite: MAX_MEMBROS_DO_PACOTE }
    throw refuse('pacote-membros-demais', t('erro.modelos.pacote_membros_demais', values))
  }
  if (offset + bytes > size) throw invalidEntry(pacote)
  return { count, directory: await readAt(file, offset, Buffer.alloc(bytes)) }
}

function parseEntries(directory: Buffer, count: number, pacote: string): Map<string, ModelPackageMember> {
  const members = new Map<string, ModelPackageMember>()
  let total = 0
  let at = 0
  for (let i = 0; i < count; i++) {
    if (at + ENTRY_BYTES > directory.length || directory.readUInt32LE(at) !== ENTRY_SIGNATURE) {
      throw invalidEntry(pacote)
    }
    const nameBytes = directory.readUInt16LE(at + 28)
    const nameEnd = at + ENTRY_BYTES + nameBytes
    if (nameEnd > directory.length) throw invalidEntry(pacote)
    const comprimidos = directory.readUInt32LE(at + 20)
    const originais = directory.readUInt32LE(at + 24)
    const deslocamentoLocal = directory.readUInt32LE(at + 42)
    if ([comprimidos, originais, deslocamentoLocal].includes(ZIP64_VALUE)) throw zip64(pacote)

    const raw = directory.toString('utf8', at + ENTRY_BYTES, nameEnd)
    const nome = nomeDeMembroSeguro(raw)
    if (nome === null) throw outside(pacote, raw)
    if (!/[/\\]$/.test(raw)) {
      if (originais / (comprimidos || 1) > RAZAO_MAXIMA_DE_EXPANSAO) {
        const values = { pacote, membro: nome, originais, comprimidos, limite: RAZAO_MAXIMA_DE_EXPANSAO }
        throw refuse('pacote-bomba', t('erro.modelos.pacote_bomba', values))
      }
      total += originais
      if (total > TETO_DESCOMPACTADO_BYTES) {
        const values = { pacote, total, teto: TETO_DESCOMPACTADO_BYTES }
        throw refuse('pacote-grande-demais', t('erro.modelos.pacote_total_excedido', values))
      }
      if (members.has(nome)) throw invalidEntry(pacote)
      const metodo = directory.readUInt16LE(at + 10)
      const crc = directory.readUInt32LE(at + 16)
      members.set(nome, { nome, metodo, comprimidos, originais, crc, deslocamentoLocal })
    }
    at = nameEnd + directory.readUInt16LE(at + 30) + directory.readUInt16LE(at + 32)
  }
  return members
}

/** The local header has lengths of its own, which may differ from the directory's. */
async function findData(file: FileHandle, member: ModelPackageMember, pacote: string): Promise<number> {
  const { deslocamentoLocal, nome } = member
  const header = await readAt(file, deslocamentoLocal, Buffer.alloc(LOCAL_BYTES))
  if (header.length < LOCAL_BYTES || header.readUInt32LE(0) !== LOCAL_SIGNATURE) {
    throw refuse('pacote-ilegivel', t('erro.modelos.pacote_local_invalido', { pacote, membro: nome }))
  }
  return deslocamentoLocal + LOCAL_BYTES + header.readUInt16LE(26) + header.readUInt16LE(28)
}

function unpack(file: FileHandle, start: number, { comprimidos, metodo }: ModelPackageMember): Readable {
  const end = start + comprimidos - 1
  const packed = file.createReadStream({ start, end, highWaterMark: PIECE_BYTES, autoClose: false })
  if (metodo === STORED) return packed
  // An error in either reaches who reads the result.
  return pipeline(packed, createInflateRaw({ chunkSize: PIECE_BYTES }), () => {})
}

/** The refusal of an archive, or of a member asked for, whose path leads out of the folder. */
export function outside(pacote: string, membro: string): Refusal {
  return refuse('pacote-membro-fora', t('erro.modelos.pacote_membro_fora', { pacote, membro }))
}

function invalidEntry(pacote: string): Refusal {
  return refuse('pacote-ilegivel', t('erro.modelos.pacote_entrada_invalida', { pacote }))
}

function zip64(pacote: string): Refusal {
  return refuse('pacote-zip64', t('erro.modelos.pacote_zip64', { pacote }))
}

function refuse(code: string, sentence: string): Refusal {
  return new Refusal(code, sentence)
}
