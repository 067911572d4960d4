/*
 * Checks the reading of volumes from file to page: values, statistics, placement, single frames,
 * voxel series, refusals and the sharing of loaded sources. One part compares against what a
 * Python script using nibabel reports, the rest against small files built by the fixture with
 * single header fields overwritten. Nearly all of them go through the public functions, whose
 * results `data` unwraps; the last test asks `loadEntry` directly because it compares object
 * identity. The tests share one temporary folder, so a name that is used again overwrites the
 * earlier file.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { withFloats } from '../../../shared/samples'
import { type Fixture, volume, writerTo } from './fixture'
import { readNifti, readNiftiStructure, readNiftiVolumeAt, readVoxelSeries, writeMask } from './index'
import { loadEntry } from './source'

const folder = mkdtempSync(join(tmpdir(), 'volumes-'))
const write = writerTo(folder)

/**
 * Throws the refusal's own text, so that a test which expected a value fails with the reason
 * instead of with an undefined field.
 */
const data = <T>(result: { ok: true; data: T } | { ok: false; error: string }): T => {
  if (!result.ok) throw new Error(result.error)
  return result.data
}
/** As the page has it. */
const open = async (path: string) => withFloats(data(await readNifti(path)), async () => {})
/**
 * The raw bytes of the numbers as 32-bit floats, to go with datatype 16 in the fixture.
 */
const floats = (...values: number[]) => new Uint8Array(new Float32Array(values).buffer)

interface Case {
  path: string
  /** The rest only where nibabel reads the file. */
  values?: string
  /**
   * As nibabel gives it, with a time axis where there is one; the test compares the first three
   * entries with `dims`.
   */
  shape: number[]
  affine: number[][]
  /** Whether the header gives the affine. */
  placed: boolean
  /**
   * In the order min, max, mean, std, count of non-zero voxels, since the test pairs them by
   * position.
   */
  stats: number[]
}

describe('against nibabel', () => {
  const script = join(import.meta.dirname, 'nibabel-volumes.py')
  const made = mkdtempSync(join(folder, 'nibabel-'))
  // The script runs while the tests are being collected, since both tests below need its list. Its
  // output may reach 1e8 bytes, far above Node's default limit for a child process.
  const cases: Case[] = JSON.parse(
    execFileSync('/usr/bin/python3', ['-W', 'ignore', script, made], { encoding: 'utf8', maxBuffer: 1e8 }),
  )

  test('every volume has the same values and place', async () => {
    for (const { path, shape, affine, placed, values, stats } of cases.filter((one) => one.values)) {
      const read = await open(path)
      // The file holds the expected floats of the frames one after another, so frame n starts at n
      // times the byte length of one frame.
      const expected = readFileSync(values!)
      const frameBytes = read.data.byteLength
      // Bytes are compared, not numbers, so NaN equals itself and 0 differs from -0. The whole
      // underlying buffer is taken: an array that is merely a view into a larger one would fail
      // here.
      const same = [Buffer.from(read.data.buffer).equals(expected.subarray(0, frameBytes))]
      for (let frame = 0; frame < read.timePoints; frame++) {
        const { data: other } = data(await readNiftiVolumeAt(path, frame))
        const start = frame * frameBytes
        same.push(Buffer.from(other.buffer).equals(expected.subarray(start, start + frameBytes)))
      }
      // The total length is compared too, because a reader that finds too few frames would pass
      // the loop above. The path stands on both sides so that a failure names the file.
      expect([path, same.every(Boolean), read.timePoints * frameBytes]).toEqual([path, true, expected.length])
      expect(read.dims).toEqual([...shape.slice(0, 3)])
      const { min, max, mean, std, nonZeroVoxels } = read.stats
      for (const [i, value] of [min, max, mean, std, nonZeroVoxels].entries()) {
        // The tolerance grows with the range of the values: 0.001 for a range of 1000, and none at
        // all for a constant volume.
        expect(Math.abs(value - stats[i]!), path).toBeLessThanOrEqual((max - min) * 1e-6)
      }
      // Where the header gives no affine there is no row to compare, and the check falls away.
      for (const [i, row] of (placed ? affine : []).entries()) {
        for (const [j, value] of row.entries()) expect(read.header.affine[i]![j]).toBeCloseTo(value, 4)
      }
    }
  })

  test('every other file is refused with a reason', async () => {
    const others = cases.filter((one) => !one.values)
    // Guards against an empty list, with which the loop below would pass without testing a thing.
    expect(others.length).toBeGreaterThan(50)
    for (const { path } of others) {
      // The expected code follows from the file name: a header without its image half, a CIFTI
      // matrix, or else content that is no NIfTI.
      const code = path.endsWith('.hdr') ? 'MISSING_IMG' : path.includes('dconn') ? 'CIFTI' : 'NOT_NIFTI'
      expect([path, await readNifti(path)]).toMatchObject([path, { ok: false, code }])
    }
  })
})

// The expected percentiles fit 512 equal steps over the range, with a linear share inside a step.
// For 1 to 4 the step is 3/512, and 2 % of four voxels is 0.08 of the one voxel in the first step,
// which gives 1 + 0.08 × 3/512 = 1.00046875. The histogram is coarser: `first` holds the centre
// and count of its first bin, for 0 to 1 in 128 bins 0.5/128 = 0.00390625.
test.each([
  {
    voxels: [1, 2, 3, 4],
    mean: 2.5,
    std: Math.sqrt(1.25),
    p2: 1.00046875,
    p98: 3.99953125,
    nonZeroVoxels: 4,
  },
  {
    of: 'two values',
    voxels: [...new Array(50).fill(0), ...new Array(50).fill(1)],
    p2: 0.000078125,
    p98: 0.999921875,
    nonZeroVoxels: 50,
    first: [0.00390625, 50],
  },
  {
    of: 'no number',
    voxels: [NaN, NaN],
    min: 0,
    max: 0,
    mean: 0,
    std: 0,
    p2: 0,
    p98: 0,
    nonZeroVoxels: 0,
    first: [0, 0],
  },
  {
    of: 'one value',
    voxels: [7, 7, 7],
    min: 7,
    max: 7,
    mean: 7,
    std: 0,
    p2: 7,
    p98: 7,
    nonZeroVoxels: 3,
    first: [7, 3],
  },
  {
    of: 'the finite values',
    voxels: [-2, Infinity, NaN, 0, 4, -Infinity],
    min: -2,
    max: 4,
    mean: 2 / 3,
    nonZeroVoxels: 2,
  },
])('statistics of $of', async ({ of: _, voxels, first, ...expected }) => {
  const path = write('stats.nii', volume({ shape: [voxels.length], datatype: 16, voxels: floats(...voxels) }))
  const { stats } = await open(path)
  // A case checks just the fields that it names; `first` is taken out beforehand because it
  // belongs to the histogram.
  for (const [name, value] of Object.entries(expected)) {
    expect(stats[name as 'min'], name).toBeCloseTo(value, 9)
  }
  const { bins, counts } = stats.histogram
  expect([bins.length, counts.length]).toEqual([128, 128])
  // Each finite voxel must be counted once, the maximum at the upper edge included, while NaN and
  // both infinities stay out. With no finite voxel the sum is 0.
  expect(counts.reduce((sum, count) => sum + count)).toBe(voxels.filter(Number.isFinite).length)
  if (first) expect([bins[0], counts[0]]).toEqual(first)
})

// Covers the percentiles of 100,000 voxels where one or two extreme values stretch the range. With
// an extreme far enough away, `hasOutliers` is set and the percentiles must stay those of the
// ordinary voxels.
test('failed voxels hide no others, and leave maps that are mostly empty as they are', async () => {
  const shape = [1000, 100]
  // 7919 shares no factor with 100,000, so each remainder turns up once: the values lie evenly
  // from 1 to just below 3, in scrambled order. Hence 2 % and 98 % fall at 1.04 and 2.96.
  const between = Array.from({ length: 100_000 }, (_, i) => 1 + ((i * 7919) % 100_000) / 50_000)
  // Whole numbers from 10 to 30. Rounding leaves about 2.5 % of the voxels at either end, so the
  // percentiles are the end values themselves.
  const whole = between.map((value) => Math.round(10 * value))
  // An absent `found` means that the flag must be undefined, not false. With 150 among the voxels
  // a step is 149/512, about 0.29 wide, and the share taken inside the last filled step moves p98
  // from 2.96 to 2.99. In the mostly empty map 0.5 % of the voxels are 1, so both percentiles stay
  // within the first step, next to 0.
  const cases: [what: string, voxels: number[], datatype: number, p2: number, p98: number, found?: true][] = [
    ['too high', [1.01e6, 9.6e5, ...between.slice(2)], 16, 1.04, 2.96, true],
    ['the lowest number that there is', [-3.4e38, NaN, ...between.slice(2)], 16, 1.04, 2.96, true],
    ['whole numbers', [32_767, ...whole.slice(1)], 4, 10, 30, true],
    ['ordinary', [150, ...between.slice(1)], 16, 1.04, 2.99],
    ['mostly empty', between.map((_, i) => Number(i < 500)), 16, 0, 0.002],
  ]
  for (const [what, voxels, datatype, p2, p98, found] of cases) {
    // The bytes must match the declared datatype: 4 is int16, 16 is float32.
    const bytes = datatype === 4 ? new Uint8Array(Int16Array.from(voxels).buffer) : floats(...voxels)
    const { stats } = await open(write('far.nii', volume({ shape, datatype, voxels: bytes })))
    expect([what, stats.hasOutliers]).toEqual([what, found])
    expect(Math.abs(stats.p2 - p2), what).toBeLessThan(0.02)
    expect(Math.abs(stats.p98 - p98), what).toBeLessThan(0.02)
  }
})

/**
 * Writes the header's scaling, slope at byte 112 and intercept at 116, both little-endian floats.
 */
const slope = (value: number, intercept: number) => (header: Buffer) => {
  header.writeFloatLE(value, 112)
  header.writeFloatLE(intercept, 116)
}

// The stored voxel is 3 throughout. A slope of 0 or NaN switches scaling off, and the intercept
// with it, so 3 stays 3 and doesn't become 8. An intercept of NaN counts as 0, which leaves 2 × 3
// = 6.
test.each([
  { slope: 0, intercept: 5, expected: 3 },
  { slope: Number.NaN, intercept: 5, expected: 3 },
  { slope: 1, intercept: -1024, expected: -1021 },
  { slope: 2, intercept: 0, expected: 6 },
  { slope: 2, intercept: Number.NaN, expected: 6 },
])('scaling by $slope and $intercept', async ({ expected, ...scaling }) => {
  const voxels = Uint8Array.of(3, 3)
  const fields = slope(scaling.slope, scaling.intercept)
  // Two frames, because a single one would be refused as a series. The frame and the series take
  // different routes to the value and must scale alike.
  const path = write('scaled.nii', volume({ shape: [1, 1, 1, 2], voxels, fields }))
  expect((await open(path)).data[0]).toBe(expected)
  expect(data(await readVoxelSeries({ path, x: 0, y: 0, z: 0 })).values).toEqual([expected, expected])
})

test('the header tells where the voxels lie and what they measure', async () => {
  // The quaternion (1, 0, 0) turns y and z round, and the -1 at byte 76 flips z back, so the
  // diagonal is 1, -1, 2 with the z size of 2 from byte 88. Unit code 10 is 2 for millimetres plus
  // 8 for seconds. The data offset is set to 0, yet 352 is expected, where the voxels of a single
  // file begin at the earliest.
  const fields = (header: Buffer) => {
    header.writeInt16LE(1, 252) // qform
    header.writeFloatLE(-1, 76)
    header.writeFloatLE(2, 88)
    header.writeFloatLE(0.8, 92)
    header.writeFloatLE(1, 256) // half a turn about x
    header.writeInt16LE(1, 254) // an sform without values doesn't count
    header.writeUInt8(10, 123)
    header.write(' Tomografia de crânio ', 148, 'latin1')
    header.writeFloatLE(0, 108)
  }
  const path = write('described.nii', volume({ shape: [2, 1, 1, 3], fields }))
  const { header } = await open(path)
  expect(header).toMatchObject({
    dims: [2, 1, 1, 3],
    orientation: ['R', 'P', 'S'],
    units: 'mm / s',
    tr: Math.fround(0.8),
    description: 'Tomografia de crânio',
    voxOffset: 352,
  })
  // Turns -0 into 0, since `toEqual` tells the two apart and the rotation may leave either.
  expect(header.affine.map((row) => row.map((value) => value || 0))).toEqual([
    [1, 0, 0, 0],
    [0, -1, 0, 0],
    [0, 0, 2, 0],
    [0, 0, 0, 1],
  ])
  // The header-only route must agree with the full reading above, with the frames given apart from
  // the three dimensions.
  expect(data(await readNiftiStructure(path))).toMatchObject({
    dims: [2, 1, 1],
    timePoints: 3,
    unit: 'mm',
    timeUnit: 's',
    datatypeName: 'uint8',
  })
})

test('where the voxel sizes of the header and the matrix disagree, the matrix holds', async () => {
  // Three rows of four floats from byte 280 on. The columns have lengths 2, 2 and 3, and x and y
  // are swapped, so reading the sizes off the diagonal would give 0.
  const fields = (header: Buffer) => {
    header.writeInt16LE(1, 254)
    for (const [i, value] of [0, -2, 0, 9, 2, 0, 0, 9, 0, 0, 3, 9].entries())
      header.writeFloatLE(value, 280 + 4 * i)
  }
  const path = write('resampled.nii', volume({ fields }))
  // The fourth entry is the time step, 0 here.
  expect((await open(path)).header.pixDims).toEqual([2, 2, 3, 0])
  expect(data(await readNiftiStructure(path)).pixDims).toEqual([2, 2, 3])
  const mask = {
    sourcePath: path,
    destPath: join(folder, 'mask.nii'),
    dims: [2, 2, 2],
    data: new Uint8Array(8).fill(1),
  }
  // The mask's volume uses the matrix as well: 8 voxels of 2 × 2 × 3 mm make 96 mm³.
  expect(data(await writeMask(mask)).contagem).toEqual([{ id: 1, voxels: 8, volumeMm3: 96 }])
})

test('a pair is found from either half, whatever its letter case', async () => {
  // Built as a single file and then cut: the header is the first 348 bytes, the voxels start at
  // 352. The magic "ni1" marks the halves as a pair.
  const whole = volume({ voxels: Uint8Array.of(1, 2, 3, 4, 5, 6, 7, 8), fields: (h) => h.write('ni1', 344) })
  const header = write('pair.HDR', whole.subarray(0, 348))
  // One half compressed and the other not, so the search must try the endings apart from each
  // other.
  write('pair.IMG.gz', gzipSync(whole.subarray(352)))
  for (const path of [header, join(folder, 'pair.IMG.gz')]) {
    expect([...(await open(path)).data]).toEqual([1, 2, 3, 4, 5, 6, 7, 8])
  }
  // Each lone half has a base name of its own; with a shared one they would find each other and be
  // read.
  expect(await readNifti(write('alone.img', whole))).toMatchObject({ code: 'MISSING_HDR' })
  expect(await readNiftiStructure(write('alone2.hdr', whole))).toMatchObject({ code: 'MISSING_IMG' })
})

test('a time series keeps double precision and refuses what lies outside', async () => {
  // As a 32-bit float 1e300 would become infinite and 0.1 would be rounded, so these values show
  // that the series doesn't pass through the floats made for display. Voxel x = 1 holds the second
  // and the fourth number.
  const voxels = new Uint8Array(new Float64Array([1, 1e300, 3, 0.1]).buffer)
  const path = write('series.nii', volume({ shape: [2, 1, 1, 2], datatype: 64, voxels }))
  expect(data(await readVoxelSeries({ path, x: 1, y: 0, z: 0 }))).toEqual({ values: [1e300, 0.1], tr: null })
  expect(await readVoxelSeries({ path, x: 2, y: 0, z: 0 })).toMatchObject({
    error: 'Coordenada x = 2 está fora do volume: os valores válidos vão de 0 a 1.',
  })
  expect(await readNiftiVolumeAt(path, 2)).toMatchObject({
    error: 'Índice temporal 2 fora da faixa: este volume tem 2 pontos temporais (0 a 1).',
  })
  const still = write('still.nii', volume())
  expect(await readVoxelSeries({ path: still, x: 0, y: 0, z: 0 })).toMatchObject({ code: 'NOT_4D' })
})

/**
 * Makes an edit of one 16-bit header field; byte 40 holds the number of dimensions, and the sizes
 * follow from 42 on, so 44 is axis 2.
 */
const int16 = (at: number, value: number) => (header: Buffer) => void header.writeInt16LE(value, at)
/**
 * The content is either raw bytes or settings for the fixture. In `short2.nii` the bytes 28, 2
 * give 2 × 256 + 28 = 540, the NIfTI-2 header size, but just 400 bytes follow through. In
 * `cut.nii` 64 × 64 × 64 × 5 voxels of two bytes need 2.5 MB where 1 MB is present. The product of
 * sizes in `vast.nii` is far beyond exact integers and must still end as a truncated file, not as
 * an attempt to allocate.
 */
const damaged: { name: string; content: Uint8Array | Fixture; code: string; error: RegExp }[] = [
  { name: 'empty.nii', content: new Uint8Array(), code: 'EMPTY', error: /"empty.nii" está vazio\.$/ },
  { name: 'short.nii', content: volume().subarray(0, 347), code: 'NOT_NIFTI', error: /assinatura esperada/ },
  {
    name: 'short2.nii',
    content: Buffer.concat([Buffer.from([28, 2, 0, 0]), Buffer.alloc(396)]),
    code: 'TRUNCATED',
    error: /o cabeçalho NIfTI-2 está incompleto\.$/,
  },
  {
    name: 'analyze.nii',
    content: { fields: (header) => void header.fill(0, 344) },
    code: 'NOT_NIFTI',
    error: /traz "\(vazio\)" em vez de "n\+1" ou "ni1"/,
  },
  {
    name: 'alone.nii',
    content: { fields: (header) => void header.write('ni1', 344) },
    code: 'MISSING_IMG',
    error: /dois arquivos \(magic "ni1"\)/,
  },
  { name: 'flat.nii', content: { fields: int16(40, 0) }, code: 'BAD_DIMS', error: /declara 0 dimensões/ },
  {
    name: 'negative.nii',
    content: { fields: int16(44, -3) },
    code: 'BAD_DIMS',
    error: /"negative\.nii" está danificado: declara -3 voxels no eixo 2/,
  },
  { name: 'rgb.nii', content: { datatype: 128 }, code: 'UNSUPPORTED_DATATYPE', error: /colorido \(rgb24\)/ },
  { name: 'odd.nii', content: { datatype: 99 }, code: 'UNSUPPORTED_DATATYPE', error: /NIfTI: código 99\./ },
  {
    name: 'cut.nii',
    content: { shape: [64, 64, 64, 5], datatype: 4, voxels: new Uint8Array(1 << 20) },
    code: 'TRUNCATED',
    error: /esperados 2\.5 MB .* \(64×64×64×5 voxels de int16\), mas há apenas 1\.0 MB/,
  },
  {
    name: 'vast.nii',
    content: { shape: new Array(7).fill(32767), voxels: new Uint8Array(8) },
    code: 'TRUNCATED',
    error: /truncado/,
  },
  {
    name: 'nowhere.nii',
    content: { fields: (header) => void header.writeFloatLE(Number.NaN, 108) },
    code: 'UNEXPECTED',
    error: /vox_offset/,
  },
]

test.each(damaged)('$name is refused', async ({ name, content, code, error }) => {
  const path = write(name, content instanceof Uint8Array ? content : volume(content))
  // The whole result is compared, so a refusal may carry no further field.
  expect(await readNifti(path)).toEqual({ ok: false, code, error: expect.stringMatching(error) })
})

test('what is no readable file is refused', async () => {
  const nested = join(folder, 'nested.nii')
  mkdirSync(nested)
  const missing = join(folder, 'missing.nii')
  expect(await readNifti(nested)).toMatchObject({ code: 'NOT_A_FILE' })
  expect(await readNifti(missing)).toMatchObject({ error: `Arquivo não encontrado: ${missing}` })
  // A bare name is a relative path, which is refused before the disk is asked.
  expect(await readNifti(basename(missing))).toMatchObject({ code: 'BAD_PATH' })
})

test('a source is read once for all who ask; a series is kept until it changes or rests', async () => {
  onTestFinished(() => void vi.useRealTimers())
  // Just these two timers are faked, so that file reading and other ways of yielding go on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const still = write('still.nii', volume())
  const [one, other] = await Promise.all([loadEntry(still), loadEntry(still)])
  expect(other).toBe(one)
  // A single volume is shared while it loads but not kept afterwards, so a later request gets a
  // new entry.
  expect(await loadEntry(still)).not.toBe(one)

  const shape = [2, 2, 1, 2]
  const path = write('shared.nii.gz', gzipSync(volume({ shape })))
  const first = await loadEntry(path)
  // Another series loaded in between must not push out the first.
  await loadEntry(write('overlay.nii', volume({ shape })))
  expect(await loadEntry(path)).toBe(first)
  vi.advanceTimersByTime(10 * 60_000)
  const second = await loadEntry(path)
  expect(second).not.toBe(first)
  writeFileSync(path, gzipSync(volume({ shape, voxels: new Uint8Array(8).fill(9) })))
  // Sets the modification time to a value that surely differs, because a quick rewrite might
  // otherwise leave the same time stamp.
  utimesSync(path, 1, 1)
  expect((await open(path)).stats.min).toBe(9)
})
