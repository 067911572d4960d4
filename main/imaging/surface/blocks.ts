import { readFile, stat } from 'node:fs/promises'
import { endianness } from 'node:os'
import { join } from 'node:path'
import { fileReasonOf, numero, Refusal, t } from '../../app'
import { nomeRelativoSeguro } from './manifest'

const MAX_BLOCO_BYTES = 512 * 1024 * 1024

/** Reads a raw block of little-endian 32-bit values. */
export async function lerBloco(folder: string, relativeName: string): Promise<Buffer> {
  const nome = nomeRelativoSeguro(relativeName)
  if (!nome) {
    throw new Refusal('manifesto-invalido', t('erro.superficie.bloco_nome_invalido', { nome: relativeName }))
  }
  const path = join(folder, nome)
  const file = await stat(path).catch(() => null)
  if (!file?.isFile()) throw new Refusal('malha-incompleta', t('erro.superficie.bloco_ausente', { nome }))
  if (file.size > MAX_BLOCO_BYTES) {
    const bytes = numero(file.size)
    throw new Refusal('malha-grande', t('erro.superficie.bloco_grande', { nome, bytes }))
  }
  try {
    return await readFile(path)
  } catch (error) {
    const detalhe = fileReasonOf(error)
    throw new Refusal('leitura-falhou', t('erro.superficie.bloco_leitura_falhou', { nome, detalhe }))
  }
}

export function paraFloat32(bytes: Buffer): Float32Array {
  return new Float32Array(aligned(bytes))
}

export function paraUint32(bytes: Buffer): Uint32Array {
  return new Uint32Array(aligned(bytes))
}

/** The whole 4-byte values, alone in their memory and in this machine's byte order. */
function aligned(bytes: Buffer): ArrayBuffer {
  // A large file comes in memory of its own: half a gigabyte isn't to be copied.
  const isAlone = bytes.buffer.byteLength === bytes.length && bytes.length % 4 === 0
  const whole = isAlone ? bytes : new Uint8Array(bytes.subarray(0, bytes.length - (bytes.length % 4)))
  if (endianness() === 'BE') Buffer.from(whole.buffer).swap32()
  return whole.buffer as ArrayBuffer
}
