import { stat } from 'node:fs/promises'
import { failure, type IpcResult, success } from '../../shared/result'
import { log } from '../app'
import { messageOf, validateAbsolutePath } from './errors'
import { decoderFor, readStart } from './table'

const DEFAULT_BYTES = 400_000
const MIN_BYTES = 1024
const MAX_BYTES = 20 * 1024 * 1024

/** A text file, cut at so many bytes. */
export async function readText(path: string, maxBytes?: number): Promise<IpcResult<string>> {
  const checked = validateAbsolutePath(path)
  if (!checked.ok) return checked
  const limit =
    Number.isFinite(maxBytes) && maxBytes! > 0
      ? Math.min(Math.max(Math.trunc(maxBytes!), MIN_BYTES), MAX_BYTES)
      : DEFAULT_BYTES
  try {
    const file = await stat(checked.data)
    if (!file.isFile()) return failure('ENOTFILE', 'O caminho informado não é um arquivo.')
    const bytes = await readStart(checked.data, Math.min(file.size, limit))
    if (file.size <= limit) return success(decodeText(bytes))
    return success(`${decodeText(withoutPartialCharacter(bytes))}\n\n… (arquivo truncado)`)
  } catch (error) {
    log.warn('[workspace] falha ao ler texto', checked.data, messageOf(error))
    return failure('EREAD', `Não foi possível ler o arquivo: ${messageOf(error)}`)
  }
}

function decodeText(bytes: Buffer): string {
  return decoderFor(bytes)(bytes).replace(/^\uFEFF/, '')
}

/** Drops the first bytes of a UTF-8 character whose last bytes lie behind the cut. */
function withoutPartialCharacter(bytes: Buffer): Buffer {
  let lead = bytes.length - 1
  while (lead > bytes.length - 4 && (bytes[lead]! & 0xc0) === 0x80) lead--
  const first = bytes[lead]!
  const length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : first >= 0xc0 ? 2 : 1
  return lead + length > bytes.length ? bytes.subarray(0, lead) : bytes
}
