/*
 * Runs writeMask on real files in temporary folders and judges the outcome from outside: with
 * nibabel through Python scripts, with nifti_tool, and by the bytes and names found on disk. A
 * test gets its folder, source volume and a valid request from begin and changes only what it is
 * about. The tests go from correct output through protected files and refusals to failing and
 * simultaneous writes. They need /usr/bin/python3 with nibabel, and nifti_tool on the path.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  linkSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { describe, expect, test, vi } from 'vitest'
import type { MaskWriteRequest } from '../../../shared/imaging'
import { volume, writerTo } from './fixture'
import { writeMask } from './index'

/** A folder with one volume, for one test alone: what it leaves running reaches no other's. */
function begin(head = volume()) {
  const folder = mkdtempSync(join(tmpdir(), 'masks-'))
  const write = writerTo(folder)
  const source = write('t1.nii', head)
  // The values are typed as unknown so that tests can also send wrong ones. Without changes the
  // request is valid: eight labels for 2×2×2 voxels, of which label 3 has three and label 200 has
  // one.
  const save = (change: Partial<Record<keyof MaskWriteRequest, unknown>> = {}) =>
    writeMask({
      sourcePath: source,
      destPath: join(folder, 'mask.nii'),
      dims: [2, 2, 2],
      data: Uint8Array.of(0, 200, 3, 3, 0, 0, 0, 3),
      ...change,
    })
  return { folder, write, source, save }
}

test('nibabel finds each mask in the place of its volume, whatever the volume is', async () => {
  const { folder } = begin()
  // A mask gets a NIfTI-1 header, whose 16-bit sizes can't hold a first axis above 32767.
  const volumes = python('nibabel-volumes.py', folder).filter((one) => one.values && one.shape[0]! <= 32_767)
  const expected = []
  for (const [i, one] of volumes.entries()) {
    // A mask has three axes, even when its volume is a series.
    const shape = one.shape.slice(0, 3)
    const data = new Uint8Array(shape.reduce((product, size) => product * size)).fill(1)
    data[data.length - 1] = 9
    // Every second mask is compressed, so both ways of writing are covered.
    one.mask = join(folder, `mask-${i}.nii${i % 2 ? '.gz' : ''}`)
    const request = { sourcePath: one.path, destPath: one.mask, dims: shape, data }
    expect(await writeMask(request)).toMatchObject({ ok: true })
    // All voxels are 1 except the last, which is 9: (length - 1) + 9.
    const sum = data.length + 8
    expected.push({ path: one.path, placed: true, spaced: true, shape, type: 'uint8', last: 9, sum })
  }
  expect(python('nibabel-masks.py', folder, JSON.stringify(volumes))).toEqual(expected)
  const masks = volumes.map((one) => one.mask!)
  const verdicts = execFileSync('nifti_tool', ['-check_hdr', '-infiles', ...masks], { encoding: 'utf8' })
  expect(verdicts.match(/header IS GOOD/g)).toHaveLength(masks.length)
})

/**
 * Fills the fields of a volume that the script takes as input. The test that uses it compares only
 * type, last value and sum.
 */
const PLACE = { affine: Array(4).fill(Array(4).fill(0)), spacing: [1, 1, 1] }

function python(
  script: string,
  folder: string,
  input?: string,
): { path: string; shape: number[]; values?: string; mask?: string }[] {
  const options = { input, encoding: 'utf8', maxBuffer: 1e8 } as const
  return JSON.parse(execFileSync('/usr/bin/python3', [join(import.meta.dirname, script), folder], options))
}

test('the answer counts the labels, and the header carries them and the description', async () => {
  // Byte 80 is pixdim[1], the spacing along x. Its sign must not reach the volumes: a voxel counts
  // 2.5 mm³, so the three of label 3 make 7.5.
  const { folder, save } = begin(volume({ fields: (header) => void header.writeFloatLE(-2.5, 80) }))
  const descricao = `máscara\t✓${'x'.repeat(100)}`
  const destPath = join(folder, 'MASK.NII.GZ')
  expect(await save({ destPath, descricao })).toEqual({
    ok: true,
    data: {
      path: destPath,
      bytes: readFileSync(destPath).length,
      contagem: [
        { id: 3, voxels: 3, volumeMm3: 7.5 },
        { id: 200, voxels: 1, volumeMm3: 2.5 },
      ],
    },
  })
  const written = gunzipSync(readFileSync(destPath))
  // 352 bytes before the voxels and one byte for each of the 8 labels.
  expect(written.length).toBe(360)
  // The field at 124 is calMax, which carries the highest number in the mask.
  expect(written.readFloatLE(124)).toBe(200)
  // The tab becomes a space and the check mark, which Latin-1 lacks, a question mark. Those 9
  // characters and 70 of the x fill 79 bytes, and the last of the 80 stays NUL.
  expect(written.toString('latin1', 148, 228)).toBe(`máscara ?${'x'.repeat(70)}\0`)
})

// The second and third columns are the numbers written for labels 3 and 200. In the first row they
// coincide, and in the last one a single number above 32767 makes the whole file int32.
test.each([
  ['uint8', 77, 77],
  ['int16', 1011, 1011],
  ['int32', 100_000, 77],
])('numbers that need %s are read by nibabel', async (type, first, second) => {
  const { folder, source, save } = begin()
  const valores = Array.from({ length: 256 }, (_, label) => label)
  valores[3] = first
  valores[200] = second
  const mask = join(folder, 'mask.nii.gz')
  const answer = await save({ destPath: mask, valores })
  // When both labels get the same number, their voxels are counted together: set replaces the 3 by
  // 4.
  const contagem = new Map([[first, 3]]).set(second, first === second ? 4 : 1)
  expect(answer).toMatchObject({
    data: {
      contagem: [...contagem].sort(([a], [b]) => a - b).map(([id, voxels]) => ({ id, voxels })),
    },
  })
  const seen = python('nibabel-masks.py', folder, JSON.stringify([{ path: source, mask, ...PLACE }]))
  // The last voxel has label 3, hence `first`. In the int32 case the sum is 3 × 100000 + 77 =
  // 300077.
  expect(seen).toMatchObject([{ type, last: first, sum: 3 * first + second }])
})

describe('a source is never replaced', () => {
  test.each<[string, (place: ReturnType<typeof begin>) => { destPath: string; sourcePath?: string }]>([
    ['by its own name', ({ folder }) => ({ destPath: `${folder}/./t1.nii` })],
    [
      'through a linked folder',
      ({ folder }) => {
        symlinkSync(folder, join(folder, 'road'))
        return { destPath: join(folder, 'road', 't1.nii') }
      },
    ],
    [
      'when it was opened through a link',
      ({ folder, source }) => {
        symlinkSync(source, join(folder, 'link.nii'))
        return { destPath: source, sourcePath: join(folder, 'link.nii') }
      },
    ],
    [
      'by its other name',
      ({ folder, source }) => {
        // A hard link has a path of its own that leads to no other, so only the identity of the
        // file, its device and inode, gives it away.
        linkSync(source, join(folder, 'twin.nii'))
        return { destPath: join(folder, 'twin.nii') }
      },
    ],
    [
      'through a link of another name',
      ({ folder, source }) => {
        symlinkSync(source, join(folder, 'mask.nii'))
        return { destPath: join(folder, 'mask.nii') }
      },
    ],
  ])('%s', async (_, prepare) => {
    const place = begin()
    const request = prepare(place)
    const sourcePath = request.sourcePath ?? place.source
    expect(await place.save({ ...request, sourcePath })).toMatchObject({ ok: false, code: 'DEST_IS_SOURCE' })
    // The refusal has to come before anything is written: the source still equals a freshly made
    // volume.
    expect(readFileSync(sourcePath)).toEqual(volume())
  })
})

test("a saved mask keeps the older one's mode and link, and leaves other files alone", async () => {
  const { folder, write, save } = begin()
  const kept = write('kept.nii', Buffer.from('old'))
  chmodSync(kept, 0o600)
  // The link is relative and the mask is asked for under its name, so the write has to land in
  // kept.nii.
  symlinkSync('kept.nii', join(folder, 'mask.nii'))
  write('mask.nii.part', Buffer.from('somebody’s own'))
  // The answer names the path that was asked for, not the file behind the link.
  expect(await save()).toMatchObject({ ok: true, data: { path: join(folder, 'mask.nii'), bytes: 360 } })
  // 0o100000 marks a regular file; the rest is the mode set above.
  expect(statSync(kept)).toMatchObject({ mode: 0o100600, size: 360 })
  expect(readdirSync(folder).sort()).toEqual(['kept.nii', 'mask.nii', 'mask.nii.part', 't1.nii'])
  expect(readFileSync(join(folder, 'mask.nii.part'), 'utf8')).toBe('somebody’s own')
  expect(lstatSync(join(folder, 'mask.nii')).isSymbolicLink()).toBe(true)
})

test.each([
  ['EINVAL', { ok: true }],
  ['EDQUOT', { ok: false, code: 'WRITE_FAILED' }],
])('when the disk answers a flush with %s', async (code, answer) => {
  const { folder, write, save } = begin()
  write('mask.nii', Buffer.from('old'))
  // Opened only to get at the prototype that file handles share, so that the spy also catches the
  // handle with which the mask is written.
  const file = await open(join(folder, 't1.nii'))
  const flush = vi.spyOn(Object.getPrototypeOf(file), 'sync')
  await file.close()
  flush.mockRejectedValue(Object.assign(new Error('refused'), { code }))
  expect(await save()).toMatchObject(answer)
  flush.mockRestore()
  // 360 bytes are the new mask, 3 the untouched "old".
  expect(readFileSync(join(folder, 'mask.nii')).length).toBe(answer.ok ? 360 : 3)
  expect(readdirSync(folder).sort()).toEqual(['mask.nii', 't1.nii'])
})

// Each row spoils an otherwise valid request and gives the code and part of the sentence expected.
// The sizes [4, 2, 1] also make 8 voxels, so they fit the labels and fail only against the source.
test.each([
  [{ dims: [512, 512, 513] }, 'BAD_DIMS', /512×512×513 = 134\.479\.872 voxels/],
  [{ dims: [32768, 1, 1] }, 'BAD_DIMS', /Dimensão x = 32768 não cabe/],
  [{ dims: [10, 10.5, 10] }, 'BAD_DIMS', /Dimensão y inválida \(10\.5\)/],
  [{ dims: '2x2x2' }, 'BAD_DIMS', /informe \[nx, ny, nz\]/],
  [{ data: new Uint8Array(7) }, 'BAD_DATA', /têm 7 bytes, mas 2×2×2 voxels exigem exatamente 8 bytes/],
  [{ data: [1, 2] }, 'BAD_DATA', /não chegaram/],
  [{ valores: Array(256).fill(-1) }, 'BAD_DATA', /um inteiro de 0 a 16777216/],
  [{ dims: [4, 2, 1] }, 'DIMS_MISMATCH', /tem 4×2×1 voxels, .* "t1\.nii" tem 2×2×2/],
  [{ destPath: '/tmp/mask.img' }, 'BAD_EXT', /"mask\.img" não serve/],
  [{ destPath: 'mask.nii' }, 'BAD_PATH', /^Caminho de destino inválido/],
  [{ destPath: '/nowhere/mask.nii' }, 'BAD_DEST_DIR', /não existe: \/nowhere\./],
  [{ sourcePath: '/nowhere/t1.nii' }, 'ENOENT', /volume de origem não foi encontrado: \/nowhere\/t1\.nii\./],
])('%o is refused', async (change, code, error) => {
  const { write, save } = begin()
  const old = write('mask.nii', Buffer.from('old'))
  expect(await save(change)).toEqual({ ok: false, code, error: expect.stringMatching(error) })
  expect(readFileSync(old, 'utf8')).toBe('old')
})

test('a failed write leaves nothing behind', async () => {
  const { folder, save } = begin()
  const destPath = join(folder, 'taken.nii')
  // A folder with something in it can't be replaced by a file, so the request passes the checks
  // and fails only at the write.
  mkdirSync(join(destPath, 'inner'), { recursive: true })
  expect(await save({ destPath })).toMatchObject({ ok: false, code: 'WRITE_FAILED' })
  expect(readdirSync(folder).sort()).toEqual(['t1.nii', 'taken.nii'])
})

test('of simultaneous writes to one file, the last stays whole', async () => {
  // 128³ labels are 2097152 bytes, two steps of STEP_BYTES, so a write takes several pieces and
  // could mix with another.
  const size = 128
  const { folder, save } = begin(volume({ shape: [size, size, size] }))
  const masks = [1, 2, 3].map((label) => new Uint8Array(size ** 3).fill(label))
  const written = await Promise.all(masks.map((data) => save({ data, dims: [size, size, size] })))
  expect(written.every((one) => one.ok)).toBe(true)
  // Skips the header; the rest must be the third mask alone, byte for byte.
  expect(readFileSync(join(folder, 'mask.nii')).subarray(352).equals(masks[2]!)).toBe(true)
  expect(readdirSync(folder).sort()).toEqual(['mask.nii', 't1.nii'])
})

test('a mask that must be new never replaces a file, also when two ask for one name', async () => {
  const { folder, save } = begin()
  const destPath = join(folder, 'revised.nii.gz')
  const answers = await Promise.all([
    save({ destPath, somenteNovo: true }),
    save({ destPath, somenteNovo: true }),
  ])
  // The order is fixed: the first one asked for wins, and the second finds its file.
  expect(answers).toMatchObject([{ ok: true }, { ok: false, code: 'EEXIST' }])
  // The link leads nowhere, yet its name is taken. A check that followed links would find no file
  // there.
  symlinkSync(join(folder, 'nowhere'), join(folder, 'link.nii'))
  expect(await save({ destPath: join(folder, 'link.nii'), somenteNovo: true })).toMatchObject({
    code: 'EEXIST',
  })
  expect(readdirSync(folder).sort()).toEqual(['link.nii', 'revised.nii.gz', 't1.nii'])
})
