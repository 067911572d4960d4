/*
 * Tests the decoder mostly from outside, through decodeJpegFrame, and the drawing of blocks
 * directly. Lossless pictures must come back bit for bit, while lossy ones are held against
 * another decoder or the original within a tolerance. Pictures assembled by hand reach the cases
 * that encoders don't produce, such as missing parts and contradictory headers. The tests need the
 * programs that the helpers in `encoded` call.
 */
import { decode as decodeElsewhere } from 'jpeg-js'
import { expect, test } from 'vitest'
import type { TextKey, TextValues } from '../../../shared/i18n'
import { t } from '../../app'
import { damage, encode, encodeInDicom, makePicture, segment } from './encoded'
import { decodeJpegFrame } from './index'
import { drawBlock } from './inverse-dct'

// The restart values 37 and 74 are one and two full lines of a picture 37 pixels wide.
test.each([
  { bits: 8, components: 1, restart: 0 },
  { bits: 10, components: 3, restart: 37 },
  { bits: 12, components: 1, restart: 74 },
  { bits: 16, components: 3, restart: 0 },
])('lossless pictures keep every bit: %o', async ({ bits, components, restart }) => {
  const picture = makePicture(37, 23, components, bits)
  const data = encode(picture, '-p', '-c', '-z', String(restart))
  const decoded = await decodeJpegFrame(data, picture.request)
  // The photometric interpretation stays as requested, because no colours are converted here.
  expect(decoded).toMatchObject({ process: 'lossless', precision: bits, photometric: 'YBR_FULL' })
  expect(decoded.bytes.equals(picture.bytes)).toBe(true)
})

test.each([1, 2, 3, 4, 5, 6, 7])('lossless pictures keep every bit with predictor %i', async (selector) => {
  const picture = makePicture(50, 40, 1, 16)
  // For 16 bits the first prediction is 32768, the middle of the range. A sample of 0 is 32768
  // away from it, which needs the largest size of difference, 16.
  picture.bytes.writeUInt16LE(0) // as far from the first prediction as can be
  const options = ['--encode-lossless', '--selection-value', String(selector)]
  const whole = encodeInDicom('dcmcjpeg', picture, ...options)
  expect((await decodeJpegFrame(whole, picture.request)).bytes.equals(picture.bytes)).toBe(true)
  const cut = encodeInDicom('dcmcjpeg', picture, ...options, '--point-transform', '3')
  // A point transform of 3 drops the three lowest bits of each sample. In little-endian order
  // these are in the bytes with even indices: 0xb7 becomes 0xb0, and the high bytes stay whole.
  const expected = picture.bytes.map((byte, i) => (i % 2 ? byte : byte & 0xf8))
  expect((await decodeJpegFrame(cut, picture.request)).bytes.equals(expected)).toBe(true)
})

test.each([
  ['1x1,1x1,1x1', 0],
  ['1x1,2x2,2x2', 1],
  ['1x1,2x1,2x1', 5],
  ['1x1,1x2,1x2', 0],
  ['1x1,4x1,4x1', 0],
  ['1x1,2x2,1x1', 3],
])('colours reduced by %s look as in another decoder', async (sampling, restart) => {
  // Neither 61 nor 43 is a multiple of 8, so the blocks at the right and lower edges reach beyond
  // the picture.
  const picture = makePicture(61, 43, 3)
  const data = encode(picture, '-q', '90', '-bl', '-s', sampling, '-z', String(restart))
  const decoded = await decodeJpegFrame(data, picture.request)
  expect(decoded).toMatchObject({ process: 'baseline', precision: 8, photometric: 'RGB' })
  // Without alpha the other decoder gives three bytes per pixel, so both results can be compared
  // index by index.
  const { data: expected } = decodeElsewhere(data, { useTArray: true, formatAsRGBA: false })
  expect(largestDifference(decoded.bytes, expected)).toBeLessThan(5)
})

test('12 bits are nearly those of the original at the best quality', async () => {
  const picture = makePicture(61, 43, 3, 12)
  const { bytes, process } = await decodeJpegFrame(encode(picture, '-q', '100'), picture.request)
  expect(process).toBe('extended')
  // Compared as 16-bit numbers, since bytes would mislead: 0x00ff and 0x0100 differ by 1, but
  // their low bytes by 255. The offset is passed on because a Buffer may be a view into a larger
  // block of memory.
  const values = [bytes, picture.bytes].map((all) => new Uint16Array(all.buffer, all.byteOffset, 61 * 43 * 3))
  expect(largestDifference(values[0]!, values[1]!)).toBeLessThan(5)
})

function largestDifference(a: ArrayLike<number>, b: ArrayLike<number>): number {
  // Differing lengths must fail here: a longer `b` would go unnoticed below, and a shorter one
  // would give NaN.
  expect(a.length).toBe(b.length)
  return Array.from(a).reduce((largest, value, i) => Math.max(largest, Math.abs(value - b[i]!)), 0)
}

test('blocks are the plain sums of their waves, to the last half', () => {
  const factor = (u: number, x: number) =>
    ((u === 0 ? Math.SQRT1_2 : 1) / 2) * Math.cos(((2 * x + 1) * u * Math.PI) / 16)
  // Adds in ascending order from `u` = 0, as drawBlock does. Another order could change the last
  // bit of a sum, and with it the way a half is rounded.
  const sum = (term: (u: number) => number) => [0, 1, 2, 3, 4, 5, 6, 7].reduce((all, u) => all + term(u), 0)
  const drawn = new Uint16Array(64)
  for (let round = 0; round < 500; round++) {
    // Multiples of 4 at these places give many halves.
    const waves = new Float64Array(64)
    // Places 0, 4, 32 and 36 have the frequencies 0 and 4 in both directions, where each weight is
    // 1/8 or -1/8, so a strength of 4 gives exactly half a step. The fifth place moves through all
    // 64 and may replace one of the others. Strengths run from -16 to 16 and weights stay within
    // 1/4, so samples move at most 20 from the middle and are never clipped.
    for (const [i, place] of [0, 4, 32, 36, round % 64].entries()) waves[place] = 4 * (((round >> i) % 9) - 4)
    // `i & 56` is the start of the row and `i & 7` the column: 19 gives 16 and 3. Rows come before
    // columns, as in drawBlock.
    const rows = waves.map((_, i) => sum((u) => waves[(i & 56) + u]! * factor(u, i & 7)))
    const expected = rows.map(
      (_, i) => 2048 + Math.round(sum((v) => rows[8 * v + (i & 7)]! * factor(v, i >> 3))),
    )
    drawBlock(waves, 12, drawn, 0, 8)
    expect([...drawn]).toEqual([...expected])
  }
})

test('each colour may come in a scan of its own, with new tables in the old places', async () => {
  // The second and third planes have half the size, rounded up: 45 × 31 becomes 23 × 16.
  const sizes = [
    [45, 31],
    [23, 16],
    [23, 16],
  ] as const
  const planes = sizes.map(([columns, rows], i) => {
    const picture = makePicture(columns, rows)
    return { picture, data: encode(picture, '-q', String(40 + 20 * i), '-h') }
  })
  // The components are named 82, 71 and 66, the letters R, G and B, so their values stay
  // unconverted and can be compared plane by plane. The factors 0x22 for the first and 0x11 for
  // the others make the latter half as wide and high. All three use quantisation table 0, which
  // each scan brings anew.
  const header = segment(0xc1, 8, 0, 31, 0, 45, 3, 82, 0x22, 0, 71, 0x11, 0, 66, 0x11, 0)
  const scans = planes.map(({ data }, i) => {
    const scan = data.indexOf(Buffer.from([0xff, 0xda]))
    const tables = [0xdb, 0xc4].map((marker) => {
      // The length at `at + 2` leaves out the two bytes of the marker, so they are added to find
      // the segment's end.
      const at = data.indexOf(Buffer.from([0xff, marker]))
      return data.subarray(at, at + 2 + data.readUInt16BE(at + 2))
    })
    // In the encoded plane the scan header takes 10 bytes: marker, length and six of content. It
    // is replaced by one that names the right component, and the plane's own end marker is cut
    // off.
    return Buffer.concat([
      ...tables,
      segment(0xda, 1, [82, 71, 66][i]!, 0, 0, 63, 0),
      data.subarray(scan + 10, -2),
    ])
  })
  const data = Buffer.concat([Buffer.from([0xff, 0xd8]), header, ...scans, Buffer.from([0xff, 0xd9])])
  const { request } = makePicture(45, 31, 3)
  const [red, green, blue] = await Promise.all(
    planes.map(async ({ data, picture }) => (await decodeJpegFrame(data, picture.request)).bytes),
  )
  const expected = Array.from({ length: 45 * 31 }, (_, i) => {
    // Each reduced sample serves up to 2 × 2 pixels. The last pixel, at column 44 and row 30,
    // takes 23 × 15 + 22 = 367, the last of 368.
    const half = 23 * (Math.floor(i / 45) >> 1) + ((i % 45) >> 1)
    return [red![i], green![half], blue![half]]
  })
  expect([...(await decodeJpegFrame(data, request)).bytes]).toEqual(expected.flat())
})

test('YCbCr is told from RGB by the picture itself, and only then by the data set', async () => {
  const picture = makePicture(40, 30, 3)
  const rgb = encode(picture, '-q', '100', '-c')
  const ycbcr = encode(picture, '-q', '100')
  const reduced = encode(picture, '-q', '100', '-s', '1x1,2x2,2x2')
  // Latin-1 turns each byte into one character and back, so the binary data survives. The first
  // match alone is replaced, and by a text of equal length, so that the segment lengths stay
  // right.
  const edit = (data: Buffer, from: string, to: string) =>
    Buffer.from(data.toString('latin1').replace(from, to), 'latin1')
  const unnamed = edit(rgb, 'Adobe', 'Other')
  // The last value says whether the decoded picture should look like the original. It is false
  // where RGB samples are taken for YCbCr and converted. To rename the colours, both the frame
  // header and the scan header have to change, as a scan finds its components by their ids.
  const cases: [string, Buffer, string, boolean][] = [
    ['Adobe says RGB', rgb, 'YBR_FULL', true],
    ['Adobe says YCbCr', edit(rgb, 'Adobe\0d\0\0\0\0\0', 'Adobe\0d\0\0\0\0\x01'), 'RGB', false],
    ['nothing is said', unnamed, 'YBR_FULL', false],
    ['only the data set says RGB', unnamed, 'RGB', true],
    [
      'the colours are named R, G and B',
      edit(
        edit(unnamed, '\0\x11\0\x01\x11\0\x02\x11\0', 'R\x11\0G\x11\0B\x11\0'),
        '\x03\0\0\x01\0\x02\0',
        '\x03R\0G\0B\0',
      ),
      'YBR_FULL',
      true,
    ],
    ['a JFIF picture is YCbCr', ycbcr, 'RGB', true],
    ['and so is one with reduced colours', edit(reduced, 'JFIF', 'Else'), 'RGB', true],
  ]
  for (const [name, data, photometric, asOriginal] of cases) {
    const { bytes } = await decodeJpegFrame(data, { ...picture.request, photometric })
    // The name is compared too, so that a failure shows which case it was.
    expect([name, largestDifference(bytes, picture.bytes) < 50]).toEqual([name, asOriginal])
  }
})

/** An even grey picture of 8 × 8 pixels, in whose parts single ones can be replaced. */
function smallPicture(parts: Partial<Record<keyof typeof SMALL, Buffer>> = {}): Buffer {
  // A replaced key keeps its place from SMALL, so the parts stay in the order of a picture
  // whatever the order in `parts`.
  return Buffer.concat(Object.values({ ...SMALL, ...parts }))
}

const nothing = Buffer.alloc(0)
/**
 * One code of 1 bit, which is 0, and none of 2 to 16 bits.
 */
const ONE_CODE = [1, ...Array<number>(15).fill(0)]
/**
 * Both tables give their only code the symbol 0: no difference for the first, end of block for the
 * second. The data 0x3f is 00111111 in bits, so two zeros make the block and the ones fill the
 * byte. With no waves, each sample is the middle value, 128.
 */
const SMALL = {
  start: Buffer.from([0xff, 0xd8]),
  quantization: segment(0xdb, 0, ...Array<number>(64).fill(1)),
  frame: segment(0xc0, 8, 0, 8, 0, 8, 1, 1, 0x11, 0),
  dc: segment(0xc4, 0x00, ...ONE_CODE, 0),
  ac: segment(0xc4, 0x10, ...ONE_CODE, 0),
  other: nothing,
  scan: segment(0xda, 1, 1, 0, 0, 63, 0),
  data: Buffer.from([0x3f]),
  end: Buffer.from([0xff, 0xd9]),
}
const SMALL_REQUEST = makePicture(8, 8).request

test('of several pictures among other bytes, the one with the number is decoded', async () => {
  // Nine columns need two blocks of two codes each, hence the four zero bits at the start of 0x0f.
  const other = smallPicture({
    frame: segment(0xc0, 8, 0, 8, 0, 9, 1, 1, 0x11, 0),
    data: Buffer.from([0x0f]),
  })
  // The first has no end of its own, and one segment holds what looks like a beginning.
  const first = smallPicture({ other: segment(0xe5, 0xff, 0xd8, 0xff, 0xd9), end: nothing })
  const data = Buffer.concat([Buffer.from([1, 0xff, 2]), first, other, Buffer.from([0, 0])])
  // An index of -1 also gives the first picture. Asking for 16 bits makes the 8-bit samples be
  // widened.
  for (const frameIndex of [-1, 0]) {
    const { bytes } = await decodeJpegFrame(data, { ...SMALL_REQUEST, frameIndex, bitsAllocated: 16 })
    expect(bytes).toEqual(Buffer.from(new Uint16Array(64).fill(128).buffer))
  }
  const second = await decodeJpegFrame(data, { ...SMALL_REQUEST, frameIndex: 1, columns: 9 })
  expect(second.bytes).toEqual(Buffer.alloc(72, 128))
  const third = decodeJpegFrame(data, { ...SMALL_REQUEST, frameIndex: 2 })
  // The message counts from 1, so index 2 is reported as 3.
  await expect(third).rejects.toThrow(t('erro.jpeg.quadro_ausente', { indice: 3, total: 2 }))
})

test('a quantisation table may come behind the scan that needs it', async () => {
  const { quantization, end } = SMALL
  // Puts the table between the scan's data and the end marker, where a decoder that knew just the
  // tables before the scan would miss it.
  const data = smallPicture({ quantization: nothing, end: Buffer.concat([quantization, end]) })
  expect((await decodeJpegFrame(data, SMALL_REQUEST)).bytes).toEqual(Buffer.alloc(64, 128))
})

/**
 * `components` begins with their count, which need not match what follows: a lone 5 claims five
 * and describes none. Sizes are split into two bytes, so 8000 becomes 31 and 64.
 */
const frame = (marker: number, bits: number, rows: number, columns: number, ...components: number[]) => ({
  frame: segment(marker, bits, rows >> 8, rows & 255, columns >> 8, columns & 255, ...components),
})
// Each row names the expected message, the parts that differ from the good picture and the values
// in the message. Some depend on counting: 64 columns are eight blocks and need 16 bits, but one
// byte is there; 16 columns are two blocks, so an interval of 1 calls for a restart marker between
// them. Data of 0x80 begins with a 1, which no code does. A lossless frame takes its predictor
// from the scan header, where the small picture has 0.
test.each<[TextKey, Partial<Record<keyof typeof SMALL, Buffer>>, TextValues?]>([
  ['erro.jpeg.sem_soi', { start: nothing }],
  ['erro.jpeg.sem_quadro', { frame: nothing }],
  ['erro.jpeg.sem_quadro', { frame: nothing, scan: nothing }],
  ['erro.jpeg.sem_varredura', { scan: nothing }],
  ['erro.jpeg.sem_varredura', frame(0xc0, 8, 8, 8, 2, 1, 0x11, 0, 2, 0x11, 0)],
  ['erro.jpeg.segmento_truncado', { other: Buffer.from([0xff, 0xe1, 0, 1]) }],
  ['erro.jpeg.segmento_truncado', { other: segment(0xdd, 0, 0, 1) }],
  ['erro.jpeg.segmento_truncado', { scan: segment(0xda, 5, 1, 0, 0, 63, 0) }],
  ['erro.jpeg.segmento_truncado', frame(0xc0, 8, 8, 8, 3, 1, 0x11, 0)],
  ['erro.jpeg.marcador_invalido', { other: Buffer.from([0xff, 0xf0, 0, 1]) }],
  ['erro.jpeg.progressivo_nao_suportado', frame(0xc2, 8, 8, 8, 1, 1, 0x11, 0)],
  ['erro.jpeg.aritmetico_nao_suportado', frame(0xc9, 8, 8, 8, 1, 1, 0x11, 0)],
  ['erro.jpeg.processo_nao_suportado', frame(0xc7, 8, 8, 8, 1, 1, 0x11, 0), { marcador: 'SOF7' }],
  ['erro.jpeg.dimensoes_invalidas', frame(0xc0, 8, 0, 8, 1, 1, 0x11, 0)],
  ['erro.jpeg.dimensoes_invalidas', frame(0xc0, 8, 8000, 8001, 1, 1, 0x11, 0)],
  ['erro.jpeg.componentes_nao_suportados', frame(0xc0, 8, 8, 8, 5), { componentes: 5 }],
  ['erro.jpeg.precisao_nao_suportada', frame(0xc0, 10, 8, 8, 1, 1, 0x11, 0), { bits: 10 }],
  ['erro.jpeg.amostragem_nao_suportada', frame(0xc0, 8, 8, 8, 1, 1, 0x51, 0)],
  ['erro.jpeg.amostragem_nao_suportada', frame(0xc3, 8, 8, 8, 2, 1, 0x11, 0, 2, 0x21, 0)],
  ['erro.jpeg.tabela_quantizacao_invalida', { quantization: segment(0xdb, 4, ...Array<number>(64).fill(1)) }],
  ['erro.jpeg.tabela_quantizacao_invalida', { quantization: segment(0xdb, 0, 1, 1) }],
  ['erro.jpeg.tabela_quantizacao_ausente', { quantization: nothing }],
  ['erro.jpeg.tabela_huffman_invalida', { dc: segment(0xc4, 0x04, ...ONE_CODE, 0) }],
  ['erro.jpeg.tabela_huffman_invalida', { dc: segment(0xc4, 0x00, ...ONE_CODE) }],
  ['erro.jpeg.tabela_huffman_ausente', { ac: nothing }],
  ['erro.jpeg.codigo_huffman_invalido', { data: Buffer.from([0x80, 0, 0]) }],
  ['erro.jpeg.dados_truncados', { data: nothing }],
  ['erro.jpeg.dados_truncados', { ...frame(0xc0, 8, 8, 64, 1, 1, 0x11, 0), data: Buffer.from([0]) }],
  ['erro.jpeg.reinicio_ausente', { ...frame(0xc0, 8, 8, 16, 1, 1, 0x11, 0), other: segment(0xdd, 0, 1) }],
  ['erro.jpeg.componente_desconhecido', { scan: segment(0xda, 1, 2, 0, 0, 63, 0) }],
  ['erro.jpeg.preditor_invalido', frame(0xc3, 8, 8, 8, 1, 1, 0x11, 0), { preditor: 0 }],
  ['erro.jpeg.dimensoes_divergentes', frame(0xc0, 8, 8, 7, 1, 1, 0x11, 0), { jpeg: '7 × 8', dicom: '8 × 8' }],
])('%s', async (key, parts, values) => {
  await expect(decodeJpegFrame(smallPicture(parts), SMALL_REQUEST)).rejects.toThrow(t(key, values))
})

test('a picture that does not fit the data set is refused', async () => {
  const { request, bytes } = makePicture(8, 8, 1, 12)
  const data = encode({ request, bytes, bits: 12 }, '-q', '90')
  // Each case changes one field of a request that otherwise fits. An allocation of 12 bits is
  // refused as such, before the precision is compared with it.
  const cases: [Partial<typeof request>, string][] = [
    [{ samplesPerPixel: 3 }, t('erro.jpeg.componentes_divergentes', { jpeg: 1, dicom: 3 })],
    [{ bitsAllocated: 12 }, t('erro.jpeg.bits_alocados_invalidos', { bits: 12 })],
    [{ bitsAllocated: 8 }, t('erro.jpeg.precisao_excede', { bits: 12, alocados: 8 })],
  ]
  for (const [change, message] of cases) {
    await expect(decodeJpegFrame(data, { ...request, ...change })).rejects.toThrow(message)
  }
})

test('damaged pictures are decoded somehow or refused in a sentence', async () => {
  const picture = makePicture(50, 40, 3)
  for (const options of [
    ['-q', '80', '-z', '4', '-s', '1x1,2x2,2x2'],
    ['-p', '-c'],
  ]) {
    for (const data of damage(encode(picture, ...options))) {
      // A rejection becomes a plain value here, so both outcomes go on to the check.
      const error = await decodeJpegFrame(data, picture.request).catch((error) => error)
      // The pattern refuses errors that the language itself throws, since those begin with names
      // like RangeError or TypeError. A message must mention JPEG and end with a full stop.
      if (error instanceof Error) expect(error.toString()).toMatch(/^Error: .*JPEG.*\.$/)
    }
  }
})
