/*
 * Tests tractInfo and tractLoad through real files in one temporary folder. Reference values come
 * from two outside programs: a Python script that uses nibabel, and tckstats. The script is given
 * the folder first and the length test then reads mrtrix.tck from it, so those two must keep their
 * order. The remaining tests build small TRK and TCK files in memory, change one detail and look
 * at the points, the warnings or the code of the refusal.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tractInfo, tractLoad } from './index'

const folder = mkdtempSync(join(tmpdir(), 'tracts-'))

function write(name: string, content: Uint8Array): string {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

/**
 * Unwraps an accepted answer. A refusal throws its message, so that the test fails with the
 * reason.
 */
const data = <T>(result: { ok: true; data: T } | { ok: false; error: string }): T => {
  if (!result.ok) throw new Error(result.error)
  return result.data
}

interface Case {
  path: string
  /** Why nibabel refuses the file. */
  error?: string
  /**
   * Points of each streamline. An empty list means that the file has none, and then it must be
   * refused here.
   */
  counts: number[]
  names: string[]
  /**
   * Path without its ending, for the two files that hold the expected points and scalars.
   */
  stem: string
}

test('tractograms of other programs have the same points and scalars as in nibabel', async () => {
  const script = join(import.meta.dirname, 'nibabel-tracts.py')
  const cases: Case[] = JSON.parse(
    execFileSync('/usr/bin/python3', ['-W', 'ignore', script, folder], { encoding: 'utf8' }),
  )
  // Without this, a script that produced no cases would let the loop below pass unseen.
  expect(cases.length).toBeGreaterThan(15)
  for (const { path, error, counts, names, stem } of cases) {
    const loaded = await tractLoad(path)
    if (error || !counts.length) {
      // A refusal must have a code of its own; 'tract-falhou', which stands for an unexpected
      // error, does not count. The path is compared along with it just to name the case when the
      // test fails.
      expect([path, loaded]).toMatchObject([path, { ok: false, code: expect.not.stringContaining('falhou') }])
      continue
    }
    const { pontos, offsets, n, escalares = {}, avisos } = data(loaded)
    const expected = floats(readFileSync(`${stem}.points`))
    expect([path, n, pontos.length]).toEqual([path, counts.length, expected.length])
    // Dropping the first offset shifts the list by one, so each end meets its own start: 0, 2, 5
    // gives 2 and 3.
    expect([...offsets].slice(1).map((offset, i) => offset - offsets[i]!)).toEqual(counts)
    // nibabel turns points whose declared order of voxels disagrees with the matrix; we follow the matrix.
    if (avisos.some((aviso) => /ordem de voxels/.test(aviso))) expect(path).toMatch(/LPS/)
    else expect(farthest(pontos, expected), path).toBeLessThan(1e-4)
    const columns = floats(readFileSync(`${stem}.scalars`))
    const points = pontos.length / 3
    expect(Object.keys(escalares).sort()).toEqual(names.toSorted())
    // The expected scalars lie one whole column after the other, so column i begins at i times the
    // number of points.
    for (const [i, name] of names.entries()) {
      expect(escalares[name]).toEqual(columns.slice(i * points, (i + 1) * points))
    }
    expect(data(await tractInfo(path))).toMatchObject({ n, totalPontos: points, avisos })
  }
})

test('lengths are those that mrtrix measures', async () => {
  const path = join(folder, 'mrtrix.tck')
  const output = ['-output', 'mean', '-output', 'min', '-output', 'max', '-output', 'count']
  // The four numbers are taken in the order in which the options ask for them.
  const [mean, min, max, count] = execFileSync('tckstats', ['-quiet', ...output, path], { encoding: 'utf8' })
    .trim()
    .split(/\s+/)
    .map(Number)
  const info = data(await tractInfo(path))
  expect(info.n).toBe(count)
  expect(info.comprimentoMedioMm).toBeCloseTo(mean!, 2)
  expect(info.comprimentoMinMm).toBeCloseTo(min!, 2)
  expect(info.comprimentoMaxMm).toBeCloseTo(max!, 2)
})

/**
 * The copy owns a buffer that begins with the first byte. A Buffer may lie inside a larger one, at
 * a place that is no multiple of 4, where Float32Array cannot start.
 */
function floats(bytes: Buffer): Float32Array {
  return new Float32Array(new Uint8Array(bytes).buffer)
}

/**
 * The largest difference between two values at the same place. NaN on both sides counts as equal;
 * on one side alone it makes the result NaN, which fails the comparison with the tolerance.
 */
function farthest(a: Float32Array, b: Float32Array): number {
  return a.reduce((most, value, i) => {
    return Number.isNaN(value) && Number.isNaN(b[i]) ? most : Math.max(most, Math.abs(value - b[i]!))
  }, 0)
}

/** Streamlines of 2 points each; voxels of 2 mm with the matrix that belongs to them. */
function trk(streamlines: number, change: (header: Buffer) => void = () => {}): Buffer {
  const header = Buffer.alloc(1000)
  header.write('TRACK')
  for (let axis = 0; axis < 3; axis++) {
    // The voxel sizes lie side by side from byte 12. The matrix begins at 440 with rows of 16
    // bytes, so its diagonal advances by 16 + 4 = 20.
    header.writeFloatLE(2, 12 + 4 * axis)
    header.writeFloatLE(2, 440 + 20 * axis)
  }
  header.writeFloatLE(1, 500)
  header.writeInt32LE(1000, 996)
  change(header)
  const streamline = Buffer.alloc(28)
  // A count of 2 and six floats make 28 bytes. Only the first x is set, so the stored points are
  // (3, 0, 0) and (0, 0, 0).
  streamline.writeInt32LE(2)
  streamline.writeFloatLE(3, 4)
  return Buffer.concat([header, ...new Array<Buffer>(streamlines).fill(streamline)])
}

const tck = (fields: string, values: ArrayLike<number>) => {
  const header = `mrtrix tracks\n${fields}\nEND\n`
  // Four digits replace the four letters of HERE, so the header keeps the length that was just
  // measured.
  const start = String(header.length).padStart(4, '0')
  return Buffer.concat([Buffer.from(header.replace('HERE', start)), floatBytes(values)])
}
const floatBytes = (values: ArrayLike<number>) => Buffer.from(Float32Array.from(values).buffer)
const TCK = 'datatype: Float32LE\nfile: . HERE'
const BREAK = [NaN, NaN, NaN]
const END = [Infinity, Infinity, Infinity]

test('a step keeps the first of every few streamlines', async () => {
  const path = write('ten.trk', trk(10))
  const loaded = data(await tractLoad(path, 3))
  // With a step of 3, the 1st, 4th, 7th and 10th of ten remain.
  expect(loaded).toMatchObject({ n: 4, avisos: ['Amostra: 1 streamline a cada 3, 4 ao todo.'] })
  expect([...loaded.offsets]).toEqual([0, 2, 4, 6, 8])
  // The stored 3 mm are 1.5 voxels of 2 mm; less the half voxel from corner to centre that is 1,
  // and the matrix makes it 2. A stored 0 becomes -0.5 voxels and thus -1.
  expect([...loaded.pontos.slice(0, 3)]).toEqual([2, -1, -1])
  expect(data(await tractLoad(path, null)).n).toBe(10)
  for (const step of [0, 1.5, 100_001, '2']) {
    expect(await tractLoad(path, step)).toMatchObject({ code: 'passo-invalido' })
  }
})

// Behind the warnings come the first point and, where the file counts as incomplete, the declared
// number, or null if the end mark is missing. A first point of (3, 0, 0) shows that the stored
// coordinates were left as they are; (2, -1, -1) shows that the matrix was applied.
test.each<[string, Buffer, RegExp[], number[], (number | null)?]>([
  ['no matrix', trk(1, (h) => h.fill(0, 440, 504)), [/matriz utilizável/], [3, 0, 0]],
  ['a matrix without numbers', trk(1, (h) => h.writeFloatLE(NaN, 452)), [/matriz utilizável/], [3, 0, 0]],
  ['no voxel size', trk(1, (h) => h.writeFloatLE(NaN, 16)), [/inválido \(2 × — × 2\)/], [3, 0, 0]],
  ['another order', trk(1, (h) => h.write('LAS', 948)), [/"LAS", mas a matriz implica "RAS"/], [2, -1, -1]],
  [
    'a tail and a wrong count',
    Buffer.concat([trk(9, (h) => h.writeInt32LE(10, 988)), Buffer.alloc(3)]),
    [/3 bytes/, /declara 10 streamlines, mas o arquivo contém 9/],
    [2, -1, -1],
    10,
  ],
  ['no end mark', tck(TCK, [1, 2, 3, ...BREAK, ...BREAK, 4, 5, 6]), [/sem a marca de fim/], [1, 2, 3], null],
  [
    'another count',
    tck(`${TCK}\ncount: 5`, [1, 2, 3, ...BREAK, ...END]),
    [/declara 5 .* contém 1/],
    [1, 2, 3],
    5,
  ],
  [
    'a count of empty streamlines too',
    tck(`${TCK}\ncount: 3`, [1, 2, 3, ...BREAK, ...BREAK, ...BREAK, ...END]),
    [/declara 3 .* contém 1/],
    [1, 2, 3],
  ],
])('%s gives a warning', async (_, content, warnings, first, declaradas) => {
  const path = write('odd', content)
  const { pontos, avisos } = data(await tractLoad(path))
  // Whoever counts streamlines must know that some are gone.
  expect(data(await tractInfo(path)).incompleto?.declaradas).toBe(declaradas)
  // Compares the whole list, so an additional warning fails the case too.
  expect(avisos).toEqual(warnings.map((warning) => expect.stringMatching(warning)))
  expect([...pontos.slice(0, 3)]).toEqual(first)
})

test('streamlines longer than the reading window come whole', async () => {
  // These points take 2.4 MB, more than the window of 1 MiB. Each value is its own index, so a
  // lost or repeated piece would show.
  const many = 200_000
  const line = new Float32Array(3 * many).map((_, i) => i)
  const count = Buffer.alloc(4)
  count.writeInt32LE(many)
  const bytes = Buffer.from(line.buffer)
  // A short streamline comes first in both files, so the long one does not begin at the start of
  // the data. The TRK matrix is zeroed to keep the points as stored, which allows comparing them
  // byte by byte.
  const content = [
    Buffer.concat([trk(1, (h) => h.fill(0, 440, 504)), count, bytes]),
    Buffer.concat([tck(TCK, [3, 0, 0, 0, 0, 0, ...BREAK]), bytes, floatBytes([...BREAK, ...END])]),
  ]
  for (const one of content) {
    const { pontos, offsets } = data(await tractLoad(write('long', one)))
    expect([...offsets]).toEqual([0, 2, many + 2])
    // Skips the six floats of the short streamline. slice copies, so the buffer holds nothing but
    // the long one.
    expect(Buffer.from(pontos.slice(6).buffer).equals(bytes)).toBe(true)
  }
})

const int16 = (value: number, at: number) => (header: Buffer) => void header.writeInt16LE(value, at)
/**
 * Overwrites the count right behind the header, while the 24 bytes of the two points stay. A count
 * of 3 would need 36.
 */
const points32 = (count: number) => {
  const file = trk(1)
  file.writeInt32LE(count, 1000)
  return file
}

// The line ENDE must not pass for END. The endless streamline has 3,000,003 zeros, that is
// 1,000,001 points with no mark between them.
test.each<[string, Uint8Array, string]>([
  ['nothing', new Uint8Array(), 'arquivo-vazio'],
  ['a text', Buffer.from('mrtrix image\n'), 'formato-desconhecido'],
  ['a short TRK header', trk(0).subarray(0, 999), 'cabecalho-curto'],
  ['a TRK header of another size', trk(1, (h) => h.writeInt32LE(999, 996)), 'cabecalho-invalido'],
  ['eleven scalars', trk(1, int16(11, 36)), 'cabecalho-invalido'],
  ['minus one property', trk(1, int16(-1, 238)), 'cabecalho-invalido'],
  ['no streamline', trk(0), 'tract-vazio'],
  ['minus one point', points32(-1), 'tract-corrompido'],
  ['two million points', points32(2_000_000), 'tract-corrompido'],
  ['more points than bytes', points32(3), 'tract-truncado'],
  ['a TCK header without end', Buffer.from('mrtrix tracks\nfile: . 10\nENDE'), 'cabecalho-invalido'],
  ['doubles', tck('datatype: Float64LE\nfile: . HERE', [1, 2, 3]), 'datatype-invalido'],
  ['no place', tck('datatype: Float32LE', [1, 2, 3]), 'cabecalho-invalido'],
  ['a place beyond the end', tck('datatype: Float32LE\nfile: . 9999', [1, 2, 3]), 'cabecalho-invalido'],
  ['another file', tck('datatype: Float32LE\nfile: other.dat 0', [1, 2, 3]), 'arquivo-externo'],
  ['an endless streamline', tck(TCK, new Float32Array(3_000_003)), 'tract-corrompido'],
])('refused: %s', async (_, content, code) => {
  const path = write('damaged', content)
  for (const answer of [await tractInfo(path), await tractLoad(path)]) {
    // The message must be finished text: neither a bare translation key nor a placeholder still in
    // braces.
    expect(answer).toEqual({ ok: false, code, error: expect.not.stringMatching(/erro\.|[{}]/) })
  }
})

test('what is no file of a usable size is refused', async () => {
  const large = write('large.tck', Buffer.from('mrtrix tracks'))
  // Extends the file to one byte above the limit of 8 GiB without writing that much content.
  truncateSync(large, 8 * 1024 ** 3 + 1)
  expect(await tractInfo(large)).toMatchObject({ code: 'arquivo-grande' })
  // The folder exists, but it is answered like an absent file because it is not a regular one.
  expect(await tractInfo(folder)).toMatchObject({ code: 'arquivo-ausente' })
  expect(await tractInfo('')).toMatchObject({ code: 'caminho-invalido' })
})
