/*
 * Tests the JPEG-LS decoder through its entry point, `decodeJpegLsFrame`. Pictures made by two
 * kinds of encoder must come back bit by bit, or as another decoder sees them when they are lossy.
 * A tiny picture built by hand from named parts then has single parts replaced, to bring out each
 * error sentence. Last come damaged pictures, which may decode to anything but must not fail with
 * an unplanned error.
 */
import { expect, test } from 'vitest'
import type { TextKey, TextValues } from '../../../shared/i18n'
import { t } from '../../app'
import { damage, encode, encodeInDicom, makePicture, segment } from '../jpeg/encoded'
import { decodeWithCharLs, encodeWithCharLs } from './charls'
import { decodeJpegLsFrame } from './index'

test.each([2, 5, 7, 8, 12, 16])('pictures of %i bits are those of another decoder', async (bits) => {
  for (const [components, order] of [
    [1, 0],
    [3, 1],
    [3, 2],
  ] as const) {
    const picture = makePicture(50, 40, components, bits)
    // The largest error allowed is half the largest sample value, which is 3 for 2 bits, so only 1
    // is possible there.
    for (const near of bits === 2 ? [0, 1] : [0, 3]) {
      const encoded = encodeWithCharLs(picture, near, order)
      const decoded = await decodeJpegLsFrame(encoded, picture.request)
      expect(decoded).toMatchObject({ photometric: 'YBR_FULL', precision: bits, near })
      expect(decoded.nearWarning).toBe(near ? t('dicom.jpegls.perda_controlada', { near }) : null)
      // Lossy pictures differ from their source, so the other decoder is the measure; the source
      // itself is compared only when `near` is 0.
      expect(decoded.bytes.equals(decodeWithCharLs(encoded))).toBe(true)
      if (near === 0) expect(decoded.bytes.equals(picture.bytes)).toBe(true)
    }
  }
})

test('lossless pictures keep every bit, whatever their colours’ order, restarts and thresholds', async () => {
  for (const [order, restart] of [
    [0, 1],
    [1, 7],
    [2, 3],
  ] as const) {
    const picture = makePicture(50, 40, 3, 10)
    const data = encode(picture, '-ls', String(order), '-c', '-z', String(restart))
    // Makes sure that the encoder really wrote restarts. 0xd1 is the second marker of the cycle,
    // so at least two intervals have ended.
    expect(data.includes(Buffer.from([0xff, 0xd1]))).toBe(true)
    expect((await decodeJpegLsFrame(data, picture.request)).bytes.equals(picture.bytes)).toBe(true)
  }
  const picture = makePicture(50, 40, 1, 16)
  const data = encodeInDicom('dcmcjpls', picture, '+t1', '9', '+t2', '99', '+t3', '999', '+rs', '31')
  expect((await decodeJpegLsFrame(data, picture.request)).bytes.equals(picture.bytes)).toBe(true)
})

/**
 * Sizes are split into two bytes, high one first, with rows before columns. After the number of
 * components, each takes three bytes: id, sampling factors (0x11 is 1 × 1) and mapping table.
 */
const frame = (bits: number, rows: number, columns: number, ...components: number[]) => ({
  frame: segment(0xf7, bits, rows >> 8, rows & 255, columns >> 8, columns & 255, ...components),
})
/**
 * The content is the number of components, an id and a table for each, then near, interleaving and
 * point transform.
 */
const scan = (...content: number[]) => ({ scan: segment(0xda, ...content) })
/**
 * The leading 1 is the kind that `parsePreset` reads as coding parameters; maxval, three
 * thresholds and reset follow.
 */
const preset = (...values: number[]) => ({
  other: segment(0xf8, 1, ...values.flatMap((value) => [value >> 8, value & 255])),
})
/** A black picture of 8 × 8 pixels, whose parts can be replaced. */
const SMALL = {
  start: Buffer.from([0xff, 0xd8]),
  ...frame(8, 8, 8, 1, 1, 0x11, 0),
  other: Buffer.alloc(0),
  ...scan(1, 1, 0, 0, 0, 0),
  data: Buffer.from([0xff, 0x7f, 0xff, 0x7f]),
  end: Buffer.from([0xff, 0xd9]),
}
/**
 * Stays 8 × 8 even where a case changes the frame, which is how a frame of 7 rows comes to differ
 * from what DICOM says.
 */
const SMALL_REQUEST = makePicture(8, 8).request
type Parts = Partial<Record<keyof typeof SMALL, Buffer>>

test('presets of 0 stand for the usual values', async () => {
  // A replaced key keeps its place in the object, so the preset lands between frame and scan,
  // where it has to be.
  const data = Buffer.concat(Object.values({ ...SMALL, ...preset(0, 0, 0, 0, 0) }))
  expect((await decodeJpegLsFrame(data, SMALL_REQUEST)).bytes).toEqual(Buffer.alloc(64))
})

// Each row names the expected sentence, the parts that replace those of `SMALL`, and the values to
// fill into the sentence. Parts left out stay valid, so the replaced one alone causes the error. A
// near of 128, for instance, is just above 127, the limit for 8 bits.
test.each<[TextKey, Parts, TextValues?]>([
  ['erro.jpegls.sem_soi', { start: Buffer.alloc(0) }],
  ['erro.jpegls.sem_quadro', { frame: Buffer.alloc(0) }],
  ['erro.jpegls.sem_varredura', { scan: Buffer.alloc(0) }],
  ['erro.jpegls.sem_varredura', frame(8, 8, 8, 2, 1, 0x11, 0, 2, 0x11, 0)],
  ['erro.jpegls.segmento_truncado', { other: segment(0xdd, 1) }],
  ['erro.jpegls.segmento_truncado', scan(2, 1, 0, 1, 0, 0, 0, 0)],
  ['erro.jpegls.processo_nao_suportado', { frame: segment(0xc0) }, { marcador: 'SOF0' }],
  ['erro.jpegls.dimensoes_invalidas', frame(8, 8, 0, 1, 1, 0x11, 0)],
  ['erro.jpegls.precisao_nao_suportada', frame(17, 8, 8, 1, 1, 0x11, 0), { bits: 17 }],
  ['erro.jpegls.componentes_nao_suportados', frame(8, 8, 8, 0), { componentes: 0 }],
  ['erro.jpegls.amostragem_nao_suportada', frame(8, 8, 8, 1, 1, 0x22, 0)],
  ['erro.jpegls.tabela_mapeamento_nao_suportada', frame(8, 8, 8, 1, 1, 0x11, 1)],
  ['erro.jpegls.tabela_mapeamento_nao_suportada', { other: segment(0xf8, 2) }],
  ['erro.jpegls.extensao_dimensoes_nao_suportada', { other: segment(0xf8, 4) }],
  ['erro.jpegls.parametros_invalidos', { other: segment(0xf8, 5) }],
  ['erro.jpegls.parametros_invalidos', preset(255, 9, 8, 21, 64)],
  ['erro.jpegls.componente_desconhecido', scan(1, 2, 0, 0, 0, 0)],
  ['erro.jpegls.near_invalido', scan(1, 1, 0, 128, 0, 0), { near: 128 }],
  ['erro.jpegls.entrelacamento_nao_suportado', scan(1, 1, 0, 0, 1, 0), { modo: 1 }],
  ['erro.jpegls.reinicio_ausente', { other: segment(0xdd, 0, 1) }],
  ['erro.jpegls.dados_truncados', { data: Buffer.alloc(0) }],
  ['erro.jpegls.codigo_invalido', { data: Buffer.alloc(9) }],
  // 17 steps of the run fill eight rows, and the last counts 15 pixels of the ninth.
  [
    'erro.jpegls.corrida_invalida',
    { ...frame(8, 9, 8, 1, 1, 0x11, 0), data: Buffer.from([0xff, 0x7f, 0xde]) },
  ],
  ['erro.jpegls.dimensoes_divergentes', frame(8, 7, 8, 1, 1, 0x11, 0), { jpegls: '8 × 7', dicom: '8 × 8' }],
])('%s', async (key, parts, values) => {
  const data = Buffer.concat(Object.values({ ...SMALL, ...parts }))
  await expect(decodeJpegLsFrame(data, SMALL_REQUEST)).rejects.toThrow(t(key, values))
})

test('damaged pictures are decoded somehow or refused in a sentence', async () => {
  for (const [components, order, bits] of [
    [1, 0, 16],
    [3, 1, 8],
    [3, 2, 8],
  ] as const) {
    const picture = makePicture(50, 40, components, bits)
    for (const data of damage(encodeWithCharLs(picture, 0, order))) {
      // A rejection becomes an ordinary value here, so both outcomes go through the same check.
      const error = await decodeJpegLsFrame(data, picture.request).catch((error) => error)
      // The pattern begins with the plain class name, so a RangeError or TypeError from inside the
      // decoder fails the test, even if its message names the format.
      if (error instanceof Error) expect(error.toString()).toMatch(/^Error: .*JPEG-LS.*\.$/)
    }
  }
})
