/*
 * Runs the reader and the folder scan on real files in temporary folders and checks values,
 * refusals and order. The first test takes its files and expected values from a Python script; the
 * others build small files with `dicomFile`, changing only the elements that matter to the case.
 * The tests share the fake host, the folder behind `write` and the language setting, so a test
 * that changes one of these has to leave it fit for the next.
 */
import { execFileSync } from 'node:child_process'
import { linkSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeHost } from '../../../host/fake'
import type { DicomSeries } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { t, updateSettings, useHost } from '../../app'
import { writerTo } from '../nifti/fixture'
import { dicomFile, type Elements, encapsulated } from './fixture'
import { readDicomFrame, scanDicom, scanDicomSource } from './index'
import { CURATED_TAGS } from './tag-rows'

// Runs while the module loads, so the host is in place before the first test calls the code.
useHost(createFakeHost())
const newFolder = () => mkdtempSync(join(tmpdir(), 'dicom-'))
const write = writerTo(newFolder())

/**
 * A refusal where data is expected fails the test with the sentence of the refusal.
 */
const dataOf = <T>(result: IpcResult<T>): T => {
  if (!result.ok) throw new Error(result.error)
  return result.data
}

interface Case {
  path: string
  /** Of the refusal to show the pixels. */
  code: string | null
  /**
   * Allows a mean difference of up to 0.5 per pixel, where otherwise the values must be equal.
   */
  lossy?: boolean
  /**
   * Null when the scan should find no image at all and answer SEM_DICOM.
   */
  image: { rows: number; columns: number } | null
  rows: [tag: string, value: string][]
  /** Of each, the window and the sides that it leads to. */
  frames: [center: number | null, width: number | null, sides: object | null][]
}

test('samples and files of other programs have the same values as in pydicom', async () => {
  const script = join(import.meta.dirname, 'pydicom-values.py')
  // The defaults give the script four filled places in each row, since JSON would turn a missing
  // one into null.
  const rows = CURATED_TAGS.map(([tag, , format, unit = '', decimals = 0]) => [tag, format, unit, decimals])
  const options = { input: JSON.stringify(rows), stdio: 'pipe' } as const
  const output = execFileSync('/usr/bin/python3', [script, newFolder()], options)
  const cases: Case[] = JSON.parse(output.toString())
  // Without this, a script that found few samples or none would let the loop below pass.
  expect(cases.length).toBeGreaterThan(150)
  for (const { path, code, lossy, image, rows, frames } of cases) {
    const name = basename(path)
    // The scan covers the whole folder of the file, and the check below wants exactly one
    // instance, so each case with an image needs a folder to itself.
    const scanned = await scanDicom(dirname(path))
    if (!image) expect.soft([name, scanned]).toMatchObject([name, { code: 'SEM_DICOM' }])
    else {
      const [series] = dataOf(scanned)
      expect.soft([name, series!.instances]).toMatchObject([name, [image]])
      const shown = series!.tags.map(({ tag, value }) => [tag, value])
      // The series may have further tags after the ones that the script knows, but not between
      // them.
      expect.soft([name, shown.slice(0, rows.length)]).toEqual([name, rows])
    }
    // A refused file has no values to compare, so the rest is skipped.
    if (code) {
      expect.soft([name, await readDicomFrame(path)]).toMatchObject([name, { ok: false, code }])
      continue
    }
    // The copy gives a buffer that begins at 0 and holds nothing else, whereas the memory of a
    // Node buffer may be shared and begin anywhere.
    const expected = new Float32Array(new Uint8Array(readFileSync(`${path}.f32`)).buffer)
    const pixels = image!.rows * image!.columns
    // The count of frames follows from the values: 12 of them for an image of 2 × 2 pixels mean 3
    // frames.
    for (let frame = 0; frame < expected.length / pixels; frame++) {
      const { data, windowCenter, windowWidth, sides = null } = dataOf(await readDicomFrame(path, frame))
      // The name and the frame stand in both lists only so that a failure tells which case it was.
      // Missing sides become null, as in the JSON.
      expect.soft([name, frame, windowCenter, windowWidth, sides]).toEqual([name, frame, ...frames[frame]!])
      const difference = meanDifference(data, expected.subarray(frame * pixels, (frame + 1) * pixels))
      expect.soft(difference, `${name}, frame ${frame}`).toBeLessThanOrEqual(lossy ? 0.5 : 0)
    }
  }
})

/**
 * If `a` is longer than `b` the sum becomes NaN, which fails the comparison with the limit.
 */
function meanDifference(a: Float32Array, b: Float32Array): number {
  return a.reduce((sum, value, i) => sum + Math.abs(value - b[i]!), 0) / b.length
}

const RLE = '1.2.840.10008.1.2.5'
/** Four bytes that are all the same. */
const rleFrame = (value: number) => {
  // The pattern of four bytes is repeated 17 times, and the first 64 bytes are then overwritten by
  // the header: one segment, which begins at 64. In the four bytes left, 0x80 does nothing, 0xfd
  // repeats the next byte 257 - 253 = 4 times, and the 0 makes the length even.
  const frame = Buffer.alloc(68, Buffer.from([0x80, 0xfd, value, 0]))
  return frame.fill(0, 0, 64).fill(1, 0, 1).fill(64, 4, 5)
}
/**
 * The bytes come in the order of the machine, which has to be little-endian like the files built
 * here.
 */
const words = (...values: number[]) => new Uint8Array(Uint16Array.from(values).buffer)
/**
 * Offsets count from the end of the table. The first fragment takes 8 bytes of item header and 68
 * of content, so the second begins at 76.
 */
const twoFrames = (offsets: number[]) => ({
  x00280008: '2',
  x00280100: 8,
  x7fe00010: encapsulated(offsets, rleFrame(7), rleFrame(9)),
})

// With 12 bits stored, 0x17ff loses its upper bits and is 0x7ff, or 2047, while 0xf800 becomes
// 0x800, or -2048 when signed. With the highest bit at 15, values move down by 4 bits, so 16 gives
// 1 and 15 gives 0. Red of 10 weighs 0.299 and gives 2.99. Frame 1 of the one-bit image begins at
// bit 4 of 0x6f, whose upper half, read from its lowest bit, is 0, 1, 1, 0.
test.each<[string, Elements, number[], frame?: number, syntax?: string]>([
  [
    'bits above a signed value are dropped',
    { x00280101: 12, x00280103: 1, x7fe00010: words(0x0fff, 0xf800, 0x17ff, 1) },
    [-1, -2048, 2047, 1],
  ],
  [
    'and those below it',
    { x00280101: 12, x00280102: 15, x7fe00010: words(0xffff, 16, 15, 0x8000) },
    [4095, 1, 0, 2048],
  ],
  [
    'colours one after the other become grey',
    {
      x00280002: 3,
      x00280004: 'RGB',
      x00280006: 1,
      x00280100: 8,
      x7fe00010: Uint8Array.of(10, 0, 0, 0, 0, 10, 0, 0, 0, 0, 10, 0),
    },
    [2.99, 5.87, 1.14, 0],
  ],
  [
    'a frame may begin within a byte',
    { x00280008: '3', x00280100: 1, x7fe00010: Uint8Array.of(0x6f, 0) },
    [0, 1, 1, 0],
    1,
  ],
  ['a blank slope is none', { x00281052: '-1', x00281053: '  ' }, [-1, -1, -1, -1]],
  ['frames without a table', twoFrames([]), [9, 9, 9, 9], 1, RLE],
  ['frames with a table', twoFrames([0, 76]), [9, 9, 9, 9], 1, RLE],
  ['frames with a useless table', twoFrames([0, 0]), [9, 9, 9, 9], 1, RLE],
])('%s', async (_, elements, expected, frame, syntax) => {
  // The 200 bytes of comment keep the file from being tiny once its start is cut off, as files
  // below a least size are refused.
  const file = dicomFile({ x00204000: 'a comment '.repeat(20), ...elements }, syntax)
  // Some programs leave out the first 132 bytes.
  for (const content of [file, file.subarray(132)]) {
    const { data } = dataOf(await readDicomFrame(write('pixels', content), frame))
    // The answer holds 32-bit numbers, and 2.99 has to be rounded in the same way to be equal.
    expect([...data]).toEqual(expected.map(Math.fround))
  }
})

// In the case that ends early, 0xfe repeats the byte only 257 - 254 = 3 times for 4 pixels. In the
// last case two fragments stand for three frames, so they cannot be matched by count and are
// joined, and a frame after the first cannot be found in joined RLE data.
test.each<[string, Uint8Array, code: string, frame?: number]>([
  ['nothing', new Uint8Array(), 'SEM_DICOM'],
  ['a text', Buffer.from('a text without end '.repeat(20)), 'SEM_DICOM'],
  ['half a header', dicomFile().subarray(0, 168), 'DICOM_INVALIDO'],
  ['no pixel but one', dicomFile().subarray(0, -1), 'PIXELS_TRUNCADOS'],
  ['no columns', dicomFile({ x00280011: undefined }), 'SEM_IMAGEM'],
  ['four thousand million pixels', dicomFile({ x00280010: 65535, x00280011: 65535 }), 'IMAGEM_GRANDE'],
  ['no pixels', dicomFile({ x7fe00010: undefined }), 'SEM_PIXELS'],
  ['empty pixels', dicomFile({ x7fe00010: new Uint8Array() }), 'SEM_PIXELS'],
  ['twelve bits', dicomFile({ x00280100: 12 }), 'BITS_NAO_SUPORTADOS'],
  ['four colours', dicomFile({ x00280002: 4 }), 'AMOSTRAS_NAO_SUPORTADAS'],
  ['a second frame of one', dicomFile(), 'QUADRO_FORA_DA_FAIXA', 1],
  ['half a frame', dicomFile(), 'QUADRO_INVALIDO', 0.5],
  [
    'half the bytes of each pixel',
    dicomFile({ x7fe00010: encapsulated([], rleFrame(1)) }, RLE),
    'DECODIFICACAO_FALHOU',
  ],
  [
    'compressed pixels that end early',
    dicomFile({ x00280100: 8, x7fe00010: encapsulated([], rleFrame(1).fill(0xfe, 65, 66)) }, RLE),
    'DECODIFICACAO_FALHOU',
  ],
  [
    'frames that cannot be told apart',
    dicomFile({ ...twoFrames([]), x00280008: '3' }, RLE),
    'DECODIFICACAO_FALHOU',
    1,
  ],
])('refused: %s', async (_, content, code, frame) => {
  const answer = await readDicomFrame(write('refused', content), frame)
  // The sentence must show neither a raw translation key nor a placeholder in braces that was left
  // unfilled.
  expect(answer).toEqual({ ok: false, code, error: expect.not.stringMatching(/erro\.|[{}]/) })
})

test('refused: what is no file of a usable size', async () => {
  const large = write('large.dcm', dicomFile())
  // Truncating to a greater length fills the file up with zeros, here to one byte above the limit.
  truncateSync(large, 512 * 1024 ** 2 + 1)
  expect(await readDicomFrame(large)).toMatchObject({ code: 'ARQUIVO_GRANDE' })
  const blank = write('blank.dcm', dicomFile({ x7fe00010: undefined }))
  // Exactly the limit is still accepted, so the refusal is now about the content.
  truncateSync(blank, 512 * 1024 ** 2)
  expect(await readDicomFrame(blank)).toMatchObject({ code: 'DICOM_INVALIDO' })
  for (const read of [readDicomFrame, scanDicom]) {
    // A path below a regular file cannot exist, so asking for its status fails.
    expect(await read(join(large, 'missing'))).toMatchObject({ code: 'ACESSO_NEGADO' })
    expect(await read('/dev/null')).toMatchObject({ code: 'TIPO_INVALIDO' })
    expect(await read('image.dcm')).toMatchObject({ code: 'CAMINHO_RELATIVO' })
    expect(await read(' ')).toMatchObject({ code: 'CAMINHO_INVALIDO' })
  }
})

test('a damaged file gives a picture or a refusal, wherever the damage is', async () => {
  // It begins with an item, so the fixture gives it an open length and its end has to be found by
  // going through the items.
  const sequence = encapsulated([], dicomFile().subarray(150))
  const sound = dicomFile({ ...twoFrames([0, 76]), x00081140: sequence }, RLE)
  const answers = Array.from(sound, (byte, at) => {
    // Turns over all eight bits of one byte, a different one for each file.
    const damaged = Buffer.from(sound).fill(~byte, at, at + 1)
    // The reads overlap, so each damaged file needs a name of its own.
    return readDicomFrame(write(`damaged-${at}`, damaged), 1)
  })
  // Either answer will do; a promise that rejects would fail the test here.
  for (const answer of await Promise.all(answers)) expect(answer).toHaveProperty('ok')
})

test('a folder becomes series, with their images in order', async () => {
  const folder = newFolder()
  const write = writerTo(folder)
  mkdirSync(join(folder, 'a/b/c/too deep'), { recursive: true })
  mkdirSync(join(folder, '.hidden'))
  // The instance numbers go against the order of names and folders, so only the numbers can give
  // the expected order.
  const numbered = (instance: string) =>
    dicomFile({ x0020000e: '1.10', x00200011: '10', x00200013: instance, x00280030: '0.46875\\0.5' })
  // Rows run along y and columns along z, so the images are stacked along x, and -10 comes before
  // 2. There is no instance number to fall back on.
  const placed = (x: number) =>
    dicomFile({ x0020000e: '1.2', x00200011: '2', x00200032: `${x}\\0\\0`, x00200037: '0\\1\\0\\0\\0\\1' })
  write('last', numbered('3'))
  write('a/b/c/first', numbered('1'))
  write('a/middle.dcm', numbered('2'))
  write('high', placed(2))
  write('low', placed(-10))
  write('without series 10', dicomFile())
  write('without series 2', dicomFile())
  // Without rows it is no image, and it must not appear in any series.
  write('report', dicomFile({ x00280010: undefined }))
  // Each of these has the series of `numbered`, so one that was read by mistake would show up in
  // "Série 10".
  for (const name of ['a/b/c/too deep/1', '.hidden/1', '.1', 'notes.txt']) write(name, numbered('1'))
  symlinkSync(join(folder, 'a/middle.dcm'), join(folder, 'link'))

  const summary = (series: DicomSeries[]) =>
    series.map((one) => [one.seriesDescription, ...one.instances.map((i) => relative(folder, i.filePath))])
  const series = dataOf(await scanDicom(folder))
  // Series go by number, 2 before 10, and so do the names of the files without a series. The link
  // is left out here.
  expect(summary(series)).toEqual([
    ['Série 2', 'low', 'high'],
    ['Série 10', 'a/b/c/first', 'a/middle.dcm', 'last'],
    ['Série sem descrição', 'without series 2', 'without series 10'],
  ])
  expect(series[1]!.instances[0]).toMatchObject({ supported: true, pixelSpacingMm: [0.46875, 0.5] })
  // Given a file, the scan takes those beside it but none from folders below. The link now counts,
  // and as it leads to instance 2 it comes before `last`.
  expect(summary(dataOf(await scanDicom(join(folder, 'low'))))).toContainEqual(['Série 10', 'link', 'last'])

  // The same file gets a new position, which a second scan has to notice.
  write('high', placed(-20))
  expect(summary(dataOf(await scanDicom(folder)))).toContainEqual(['Série 2', 'high', 'low'])
})

test('what is missing is said in the language in use, even about a folder that was read before', async () => {
  const folder = newFolder()
  writerTo(folder)('image', dicomFile())
  // Ends with the language it began with, so that the next tests find it unchanged.
  for (const language of ['pt', 'en', 'es', 'pt'] as const) {
    updateSettings({ language })
    const [series] = dataOf(await scanDicom(folder))
    expect(series!.patient.id).toBe(t('dicom.meta.nao_informado'))
  }
})

test('a folder with too many files says that it was cut', async () => {
  const folder = newFolder()
  const image = writerTo(folder)('0', dicomFile())
  // Hard links give 5000 names, from 0 to 4999, for the content of one file.
  for (let i = 1; i <= 4999; i++) linkSync(image, join(folder, String(i)))
  expect(dataOf(await scanDicom(folder))[0]!.truncated).toBeUndefined()
  // One file more than the limit: the series is marked as cut and keeps 5000 images.
  linkSync(image, join(folder, '5000'))
  const [series] = dataOf(await scanDicom(folder))
  expect([series!.truncated, series!.instances.length]).toEqual([true, 5000])
})

test('compressed pixels whose type is left out are not searched for texts', async () => {
  const folder = newFolder()
  const header = dicomFile({ x00100010: 'Ann', x7fe00010: undefined }, RLE)
  // The tag of the pixels in little-endian order, followed at once by an open length, with no type
  // between them.
  const untyped = Buffer.from('e07f1000ffffffff', 'hex')
  // The fragment spells "text" twice, which would be among the texts below if it were searched.
  writerTo(folder)('image', Buffer.concat([header, untyped, encapsulated([], Buffer.alloc(8, 'text'))]))
  const [series] = dataOf(await scanDicomSource(folder, { maxFiles: 1, maxDepth: 1 }, () => true))
  expect(series!.source.texts).toEqual([{ tag: 'x00100010', vr: 'LO', text: 'Ann' }])
})
