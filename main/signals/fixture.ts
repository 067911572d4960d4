/** What to write into an EDF file; every other field of the header is as it should be. */
export interface EdfContent {
  signals: { label: string; perRecord: number }[]
  /** The bytes of each record. */
  records: Buffer[]
  /** Fields of the fixed header by their first byte. */
  fields?: Record<number, string>
}

/** Samples of -32768 to 32767 stand for 0 to 100 µV. */
export function edfFile({ signals, records, fields = {} }: EdfContent): Buffer {
  const each = (width: number, values: (string | number)[]) =>
    values.map((v) => `${v}`.padEnd(width)).join('')
  const same = (width: number, value: string | number) =>
    each(
      width,
      signals.map(() => value),
    )
  const headerBytes = 256 * (signals.length + 1)
  const fixed = Buffer.from(
    each(8, [0]) +
      each(80, ['X X X X', 'Startdate 02-JAN-2024 X X X']) +
      '02.01.24' +
      '22.00.00' +
      each(8, [headerBytes]) +
      each(44, ['EDF+C']) +
      each(8, [records.length, 1]) +
      each(4, [signals.length]),
    'latin1',
  )
  for (const [at, text] of Object.entries(fields)) fixed.write(text, Number(at), 'latin1')
  const described =
    each(
      16,
      signals.map(({ label }) => label),
    ) +
    same(80, '') +
    same(8, 'uV') +
    same(8, 0) +
    same(8, 100) +
    same(8, -32768) +
    same(8, 32767) +
    same(80, '') +
    each(
      8,
      signals.map(({ perRecord }) => perRecord),
    ) +
    same(32, '')
  return Buffer.concat([fixed, Buffer.from(described, 'latin1'), ...records])
}

export function int16(...samples: number[]): Buffer {
  return Buffer.from(Int16Array.from(samples).buffer)
}

/** A record's annotations: "+0" and its texts, each list by itself. */
export function notes(bytes: number, ...lists: string[]): Buffer {
  const block = Buffer.alloc(bytes)
  block.write(lists.map((list) => `${list}\x14\0`).join(''))
  return block
}
