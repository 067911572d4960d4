/*
 * Reads the messages in an object's header, whichever of the two header versions it has, and finds
 * the content of those that are shared. The first bytes decide the form, which tells one common
 * loop where the first block lies and how messages are framed. Continuation messages add blocks to
 * that loop and, like empty ones, don't reach the caller. Shared messages are returned as
 * references; following one means reading the header of another object, so the two halves call
 * each other.
 */
import { fileOffset, type H5Context, oncePerFile } from './context'
import { Cursor, hasSignature, readAddress, UNDEFINED_ADDRESS } from './fields'

/**
 * Holds for the first block alone and for the sum of all blocks, and is checked before the bytes
 * are read, so that a damaged length can't ask for gigabytes.
 */
const MAX_OBJECT_HEADER_BYTES = 32 * 1024 * 1024
const MAX_HEADER_BLOCKS = 512
const MAX_REFERENCES = 5

/** Kinds of messages, by the format's numbers. */
export const MSG = {
  NIL: 0,
  DATASPACE: 1,
  LINK_INFO: 2,
  DATATYPE: 3,
  LINK: 6,
  DATA_LAYOUT: 8,
  FILTER_PIPELINE: 11,
  ATTRIBUTE: 12,
  CONTINUATION: 16,
  SYMBOL_TABLE: 17,
  ATTRIBUTE_INFO: 21,
}
const MSG_FLAG_SHARED = 2

export interface H5Message {
  type: number
  flags: number
  /**
   * With the shared flag set, this is only a reference and must go through messageBody before it
   * is parsed.
   */
  data: Buffer
}

/** The messages that describe an object, in the order in which its blocks hold them. */
export const readObjectHeader = oncePerFile(async (context, address: number): Promise<H5Message[]> => {
  if (address === UNDEFINED_ADDRESS) throw new Error('Cabeçalho de objeto HDF5 com endereço indefinido.')
  const start = fileOffset(context, address)
  // Enough for the longest start of the newer form: 4 bytes of signature, 1 of version, 1 of
  // flags, 16 of times, 4 of thresholds and 8 of length make 34. The older form needs the first
  // 12.
  const first = await context.reader.readUpTo(start, 34)
  // The older form has no signature, so anything else lands there and is refused by its version
  // check.
  const form = hasSignature(first, 'OHDR') ? newForm(context, first) : oldForm(context, first)
  return readBlocks(context, start, form)
})

/** How a header's two versions differ. */
interface Form {
  /** Of the first block: where it begins in the header, and its length. */
  firstAt: number
  /**
   * Of the messages alone, without the start of the header or a checksum, which is why the first
   * block is never unwrapped.
   */
  firstLength: number
  /** What stands around the messages of further blocks. */
  signature: string
  checksumBytes: number
  /** Before each message. */
  prefixBytes: number
  /**
   * Has to move the cursor by exactly prefixBytes, because messagesIn makes sure of no more than
   * that before the call.
   */
  readPrefix(cursor: Cursor): { type: number; size: number; flags: number }
  /** In its sentences: the full name, and the short one. */
  name: string
  shortName: string
}

function oldForm(context: H5Context, bytes: Buffer): Form {
  const version = new Cursor(bytes, context).u8()
  if (version !== 1) {
    throw new Error(
      `Cabeçalho de objeto HDF5 versão ${version} não reconhecido (este leitor cobre a versão 1 e a versão 2 "OHDR").`,
    )
  }
  // The fields end at byte 12, but the messages begin at 16, on a multiple of eight. Each prefix
  // takes 2 + 2 + 1 bytes and 3 unused ones.
  return {
    firstAt: 16,
    firstLength: new Cursor(bytes, context, 8).u32(),
    signature: '',
    checksumBytes: 0,
    prefixBytes: 8,
    readPrefix(cursor) {
      const prefix = { type: cursor.u16(), size: cursor.u16(), flags: cursor.u8() }
      cursor.skip(3)
      return prefix
    },
    name: 'Cabeçalho de objeto HDF5',
    shortName: 'Cabeçalho de objeto HDF5',
  }
}

function newForm(context: H5Context, bytes: Buffer): Form {
  const cursor = new Cursor(bytes, context, 4)
  const version = cursor.u8()
  if (version !== 2) {
    throw new Error(`Cabeçalho de objeto "OHDR" versão ${version} não é suportado (apenas a versão 2).`)
  }
  const flags = cursor.u8()
  const hasTimes = flags & 0x20
  const hasThresholds = flags & 0x10
  const hasCreationOrders = flags & 0x04
  cursor.skip((hasTimes ? 16 : 0) + (hasThresholds ? 4 : 0))
  // The two lowest flag bits give the width of the length: 0, 1, 2 and 3 stand for 1, 2, 4 and 8
  // bytes.
  const firstLength = cursor.uvar(1 << (flags & 3))
  // The first block begins where the cursor stopped, so this must come after the length is read.
  // Without optional fields and with a length of one byte, that is 4 + 1 + 1 + 1 = 7.
  return {
    firstAt: bytes.length - cursor.remaining,
    firstLength,
    signature: 'OCHK',
    checksumBytes: 4,
    prefixBytes: hasCreationOrders ? 6 : 4,
    readPrefix(cursor) {
      const prefix = { type: cursor.u8(), size: cursor.u16(), flags: cursor.u8() }
      if (hasCreationOrders) cursor.skip(2)
      return prefix
    },
    name: 'Cabeçalho de objeto "OHDR"',
    shortName: 'Cabeçalho "OHDR"',
  }
}

async function readBlocks(context: H5Context, start: number, form: Form): Promise<H5Message[]> {
  if (form.firstLength > MAX_OBJECT_HEADER_BYTES) {
    throw new Error(`${form.name} grande demais (${form.firstLength} bytes).`)
  }
  const messages: H5Message[] = []
  const blocks = [{ position: start + form.firstAt, length: form.firstLength }]
  const taken = new Set<number>()
  let total = 0
  // The list grows while it is walked: continuations found in a block are appended, and the loop
  // reaches them after the blocks already waiting.
  for (const { position, length } of blocks) {
    // A continuation that leads back to a block already read is dropped here, so a circular chain
    // ends instead of repeating its messages.
    if (length <= 0 || taken.has(position)) continue
    if (taken.size === MAX_HEADER_BLOCKS) {
      throw new Error(`${form.shortName} com continuações demais (arquivo possivelmente corrompido).`)
    }
    // Must be asked before the position is added, or the first block would be unwrapped as if it
    // were a continuation.
    const isFirst = taken.size === 0
    taken.add(position)
    total += length
    if (total > MAX_OBJECT_HEADER_BYTES) {
      throw new Error(`${form.shortName} grande demais (${total} bytes somando as continuações).`)
    }
    const block = await context.reader.read(position, length)
    for (const message of messagesIn(context, isFirst ? block : unwrap(block, form), form)) {
      if (message.type === MSG.CONTINUATION) {
        const cursor = new Cursor(message.data, context)
        const address = cursor.offset()
        const length = cursor.length()
        if (address !== UNDEFINED_ADDRESS) blocks.push({ position: fileOffset(context, address), length })
      } else if (message.type !== MSG.NIL) {
        messages.push(message)
      }
    }
  }
  return messages
}

function unwrap(block: Buffer, { signature, checksumBytes }: Form): Buffer {
  // Continuations of the older form hold nothing but messages.
  if (!signature) return block
  if (block.length < signature.length + checksumBytes || !hasSignature(block, signature)) {
    throw new Error(`Bloco de continuação de cabeçalho HDF5 sem a assinatura "${signature}".`)
  }
  // Left in, the checksum could be taken for the prefix of another message.
  return block.subarray(signature.length, block.length - checksumBytes)
}

function messagesIn(context: H5Context, block: Buffer, form: Form): H5Message[] {
  const messages: H5Message[] = []
  const cursor = new Cursor(block, context)
  // Fewer bytes than a prefix at the end are a gap, not a message.
  while (cursor.remaining >= form.prefixBytes) {
    const { type, size, flags } = form.readPrefix(cursor)
    // A size beyond the block ends it quietly; the messages before it are kept.
    if (size > cursor.remaining) break
    messages.push({ type, flags, data: cursor.bytes(size) })
  }
  return messages
}

/** What the first message of a kind says, if there is one. */
export async function readMessage(
  context: H5Context,
  messages: H5Message[],
  type: number,
): Promise<Buffer | null> {
  const message = messages.find((message) => message.type === type)
  return message ? messageBody(context, message) : null
}

/** What a message says. A shared one only names the object whose header says it. */
export async function messageBody(context: H5Context, message: H5Message): Promise<Buffer> {
  let current = message
  // The target may itself be shared, so this repeats until a message holds its own content. Five
  // references are followed; a sixth throws, which also ends a message that refers to itself.
  for (let references = 0; current.flags & MSG_FLAG_SHARED; references++) {
    if (references === MAX_REFERENCES) {
      throw new Error('Mensagem HDF5 compartilhada com encadeamento circular.')
    }
    const address = sharedAddress(context, current.data)
    // Within the target's header, the first message of the same type is the one meant.
    const target = (await readObjectHeader(context, address)).find(({ type }) => type === message.type)
    if (!target) {
      const type = message.type.toString(16)
      throw new Error(`Mensagem HDF5 compartilhada não encontrada no objeto ${address} (tipo 0x${type}).`)
    }
    current = target
  }
  return current.data
}

function sharedAddress(context: H5Context, reference: Buffer): number {
  const cursor = new Cursor(reference, context)
  const version = cursor.u8()
  if (version < 1 || version > 3) {
    throw new Error(`Mensagem HDF5 compartilhada versão ${version} não é suportada.`)
  }
  const kind = cursor.u8()
  if (version === 3 && kind !== 2 && kind !== 3) {
    throw new Error(
      `Mensagem HDF5 compartilhada do tipo ${kind} (tabela de mensagens compartilhadas) não é suportada.`,
    )
  }
  // Version 1 has six unused bytes after the version and the kind, so its address stands at 8
  // instead of 2.
  const address = readAddress(reference, version === 1 ? 8 : 2, context.offsetSize)
  if (address === UNDEFINED_ADDRESS) throw new Error('Mensagem HDF5 compartilhada com endereço indefinido.')
  return address
}
