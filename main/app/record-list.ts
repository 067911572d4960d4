import { pause } from './breathe'

const encoded = new WeakMap<object, Uint8Array>()
const BETWEEN = Buffer.from(',\n')

/**
 * A list of records as the bytes of two-space JSON. A record's own are made once, so records must never be changed in
 * place. `before` and `after` stand around the list.
 */
export async function encodeRecords(
  records: readonly unknown[],
  { before = '', after = '' } = {},
): Promise<Uint8Array[]> {
  const pieces: Uint8Array[] = [Buffer.from(`${before}[`)]
  for (const record of records as object[]) {
    let bytes = encoded.get(record)
    if (!bytes) {
      bytes = Buffer.from(`  ${JSON.stringify(record, null, 2).replaceAll('\n', '\n  ')}`)
      encoded.set(record, bytes)
      await pause.ifDue()
    }
    pieces.push(pieces.length > 1 ? BETWEEN : Buffer.from('\n'), bytes)
  }
  return [...pieces, Buffer.from(`${records.length > 0 ? '\n' : ''}]${after}\n`)]
}
