import { stat } from 'node:fs/promises'
import type { IpcResult } from '../../shared/result'
import { envelope, fileReasonOf, log, Refusal, t } from '../app'
import { requireAbsolutePath } from './absolute-path'
import { decoderFor, readStart } from './table'

const DEFAULT_BYTES = 400_000
const MIN_BYTES = 1024
const MAX_BYTES = 20 * 1024 * 1024

/** A text file, cut at so many bytes. */
export function readText(path: string, maxBytes?: number): Promise<IpcResult<string>> {
  const limit =
    Number.isFinite(maxBytes) && maxBytes! > 0
      ? Math.min(Math.max(Math.trunc(maxBytes!), MIN_BYTES), MAX_BYTES)
      : DEFAULT_BYTES
  return envelope(
    () => read(requireAbsolutePath(path), limit),
    (error) => {
      log.warn('[workspace] falha ao ler texto', path, fileReasonOf(error))
      return new Refusal('EREAD', t('erro.arquivo.ler', { detalhe: fileReasonOf(error) }))
    },
  )
}

async function read(path: string, limit: number): Promise<string> {
  const file = await stat(path)
  if (!file.isFile()) throw new Refusal('ENOTFILE', t('erro.arquivo.nao_e_arquivo'))
  const bytes = await readStart(path, Math.min(file.size, limit))
  if (file.size <= limit) return decodeText(bytes)
  return `${decodeText(withoutPartialCharacter(bytes))}\n\n… (arquivo truncado)`
}

export function decodeText(bytes: Buffer): string {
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
