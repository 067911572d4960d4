/*
 * Checks the numeric side of the streamline viewer on tractograms small enough to work out by
 * hand, and its region selection against MRtrix itself. Input is built by `tractogram`, or by
 * `wandering` where many irregular lines are wanted, and passed to the functions of `./index`. The
 * comparison with MRtrix writes tracks and masks to a temporary folder and runs `tckedit`, which
 * must therefore be on the path. `dataOf` then cuts the headers off, so that the points alone are
 * compared byte for byte.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Affine, Tractogram, Triple } from '../../../shared/imaging'
import {
  conferirAlinhamento,
  construirIndice,
  espessuraPadraoMm,
  expandirFita,
  geometriaDoVolume,
  histogramaComprimento,
  montarBuffers,
  montarTck,
  paintDirection,
  particionarIndices,
  planejarAmostragem,
  prepararTratosEmCorte,
  REINICIO_PRIMITIVA,
  resumoComprimento,
  rotulosDeVolume,
  SelecionadorDeTratos,
  type SelectionRole,
  segmentosNoCorte,
} from './index'

/**
 * `offsets` is a running sum that starts at 0: lines of 4, 1 and 2 points give [0, 4, 5, 7], so
 * line i owns the points from offsets[i] up to, but without, offsets[i + 1].
 */
function tractogram(...lines: number[][][]): Tractogram {
  const offsets = new Uint32Array(lines.length + 1)
  for (const [i, line] of lines.entries()) offsets[i + 1] = offsets[i]! + line.length
  return { pontos: new Float32Array(lines.flat(2)), offsets, n: lines.length, formato: 'tck', avisos: [] }
}

test('a sample stays within its budget of points', () => {
  // Each row holds streamlines, points and the expected step. One point past 1,575,000 is enough
  // to go from keeping all to keeping every second. The step doesn't grow past the number of
  // streamlines, so one of them remains even if it alone has 9,000,000 points.
  const cases = [
    [2_000_000, 100_000_000, 67],
    [1_000_000, 1_575_000, 1],
    [1_000_000, 1_575_001, 2],
    [1, 9_000_000, 1],
    [3, 9_000_000, 3],
    [0, 0, 1],
  ] as const
  for (const [lines, points, step] of cases) expect(planejarAmostragem(lines, points)).toBe(step)
})

test('buffers hold each streamline, its direction, length and place in the file', () => {
  // The first point is doubled to make a step of length zero; the real steps are 3 and 4 long, 7
  // together.
  const bend = [
    [0, 0, 0],
    [0, 0, 0],
    [3, 0, 0],
    [3, 4, 0],
  ]
  const tracto = tractogram(
    bend,
    [[9, 9, 9]],
    [
      [0, 0, 1],
      [0, 0, -1],
    ],
  )
  // One value for each of the 4 + 1 + 2 points. The missing one must not spoil the range, and the
  // equal ones must not leave it empty, hence the 1e-6 on top.
  tracto.escalares = { fa: new Float32Array([7, 7, Number.NaN, 7, 7, 7, 7]) }
  const lines = montarBuffers(tracto, { escalar: 'fa', totalFeixesArquivo: 8, totalPontosArquivo: 20 })
  // Both copies of the doubled point take the direction of the first real step.
  expect([...lines.tangentes.slice(0, 6)]).toEqual([1, 0, 0, 1, 0, 0])
  expect([...lines.tangentes.slice(9, 15)]).toEqual([0, 1, 0, 0, 0, 0])
  // From the fourth point on: green along y, grey for the lone point that has no direction, and
  // blue twice for the line that runs down z, since the sign doesn't count.
  expect([...lines.cores.slice(9)]).toEqual([0, 255, 0, 128, 128, 128, 0, 0, 255, 0, 0, 255])
  expect([...lines.comprimentos]).toEqual([7, 0, 2])
  expect(lines.caixa).toMatchObject({ min: [0, 0, -1], max: [9, 9, 9], centro: [4.5, 4.5, 4] })
  expect([lines.escalarMin, lines.escalarMax]).toEqual([7, 7 + 1e-6])
  // The tractogram holds 3 of the file's 8 streamlines, so a step of 3 is reported although
  // nothing was dropped here: 8 / 3 rounds to 3.
  const shown = {
    passo: 3,
    totalFeixes: 8,
    feixesMostrados: 3,
    totalPontos: 20,
    pontosMostrados: 7,
    decimado: true,
  }
  expect(lines.selecao).toMatchObject(shown)

  const thinned = montarBuffers(tracto, { passo: 2 })
  expect([...thinned.selecao.indices]).toEqual([0, 2])
  expect([...thinned.offsets]).toEqual([0, 4, 6])
  expect([...thinned.posicoes.slice(12)]).toEqual([0, 0, 1, 0, 0, -1])

  const ribbon = expandirFita(lines)
  // A ribbon has two vertices for each point, each with three bytes of tangent and one for the
  // side, so point 6 begins at 6 × 8 = 48. Its two vertices differ in the side alone.
  expect([...ribbon.tangenteLado.slice(48)]).toEqual([0, 0, -127, 127, 0, 0, -127, -127])

  const nothing = montarBuffers(tractogram())
  expect(nothing).toMatchObject({ nPontos: 0, nFeixes: 0, caixa: { raio: 0 }, selecao: { passo: 1 } })
})

test('a point gone astray leaves the others in view', () => {
  const line = Array.from({ length: 100 }, (_, i) => [i, 2 * i, 7])
  // The stray is a streamline of one point. It is left out with all its coordinates: its z of 0
  // would otherwise pull the minimum below 7.
  for (const stray of [1e30, -5000]) {
    const { caixa } = montarBuffers(tractogram([...line, [0, stray, 0]]))
    expect(caixa).toMatchObject({ min: [0, 0, 7], max: [99, 198, 7], strays: 1 })
  }
  // One that only reaches out stays.
  expect(montarBuffers(tractogram([...line, [0, 900, 0]])).caixa).toMatchObject({ strays: 0 })
})

test('lengths are summed up and counted', () => {
  const lengths = new Float32Array([1, 2, 3, 10])
  expect(resumoComprimento(lengths)).toEqual({ n: 4, media: 4, mediana: 2.5, min: 1, max: 10, total: 16 })
  // From 1 to 10 in three bins makes each 3 wide: 1, 2 and 3 fall in the first, and the maximum
  // belongs to the last instead of opening a fourth.
  expect([...histogramaComprimento(lengths, 3).contagens]).toEqual([3, 0, 1])
  expect(histogramaComprimento(new Float32Array([5, 5]), 2)).toMatchObject({ larguraCaixa: 0, pico: 2 })
})

test('a direction has one colour, whatever its sense and length', () => {
  const colours: number[] = []
  paintDirection(colours, 0, -0.001, 0, 0)
  // The length of (3, -4, 0) is 5, so the parts are 3/5 and 4/5 of 255: 153 and 204.
  paintDirection(colours, 3, 3, -4, 0)
  paintDirection(colours, 6, 0, 0, 0)
  expect(colours).toEqual([255, 0, 0, 153, 204, 0, 128, 128, 128])
})

test('the selected strips are drawn apart from the others', () => {
  // Streamline 1 is selected and comes first. The counts include the restart mark behind each
  // strip: 2 + 1 and 3 + 1.
  const { indices, ...counts } = particionarIndices(new Uint32Array([0, 3, 5]), new Uint8Array([0, 1]), 1)
  expect([...indices]).toEqual([3, 4, REINICIO_PRIMITIVA, 0, 1, 2, REINICIO_PRIMITIVA])
  expect(counts).toEqual({ nSelecionados: 3, nRestantes: 4 })
  // With two vertices per point and a step of 2, streamline 1 is skipped, and the single point 5
  // of streamline 2 becomes vertices 10 and 11.
  const ribbons = particionarIndices(new Uint32Array([0, 2, 5, 6]), null, 2, { passo: 2 })
  expect([...ribbons.indices]).toEqual([0, 1, 2, 3, REINICIO_PRIMITIVA, 10, 11, REINICIO_PRIMITIVA])
})

test('numbers of a label file become labels', () => {
  // 255.5 rounds to 256, which no byte holds, and becomes 0 like the missing number. The labels
  // found are ascending and leave 0 out.
  const { rotulos, encontrados } = rotulosDeVolume(new Float32Array([0.5, 255.4, 255.5, -0.4, Number.NaN, 7]))
  expect([...rotulos]).toEqual([1, 255, 0, 0, 0, 7])
  expect(encontrados).toEqual([1, 7, 255])
})

test('a tractogram is drawn over the volume that it was made on, and no other', () => {
  const afim: Affine = [
    [2, 0, 0, -10],
    [0, 2, 0, -10],
    [0, 0, 4, -10],
    [0, 0, 0, 1],
  ]
  const grid = { dims: [10, 10, 40] as Triple, pixDims: [2, 2, 4] as Triple, afim }
  // Rises through the slices at x = 4, y = 2 in voxels; the other stays in slice 20.
  const lines = tractogram(
    [
      [-2, -6, 62],
      [-2, -6, 78],
    ],
    [
      [-10, 8, 70],
      [8, 8, 70],
    ],
  )
  const placed = { ...lines, dims: grid.dims, afim: new Float32Array(afim.flat()) }
  // Entry 3 of the flattened matrix is the shift along x, in millimetres. A difference of 0.005
  // passes as rounding, 0.02 does not.
  const moved = (by: number) => ({
    ...placed,
    afim: placed.afim.map((entry, i) => (i === 3 ? entry + by : entry)),
  })
  expect(conferirAlinhamento(placed, grid)).toBeNull()
  expect(conferirAlinhamento(moved(0.005), grid)).toBeNull()
  expect(conferirAlinhamento(moved(0.02), grid)).toMatchObject({ motivo: 'afim_diferente' })
  expect(conferirAlinhamento(lines, grid)).toEqual({ motivo: 'tracto_sem_afim' })
  const other = { ...grid, dims: [10, 10, 20] as Triple }
  expect(conferirAlinhamento(placed, other)).toMatchObject({ motivo: 'dims_diferentes' })

  const preparo = prepararTratosEmCorte(placed, grid)
  const escala = { ax: 1, ay: 2, unitsW: 10, unitsH: 80 }
  const cut = (espessuraMm: number, teto = 100) =>
    segmentosNoCorte(preparo, { plano: 'coronal', corte: 2, espessuraMm, escala, teto })
  // Coordinates count from the middle of the picture, downwards: 21.5 × 2 - 40 = 3, and for slice
  // 22, 17.5 × 2 - 40 = -5.
  const { coords, faixas } = cut(2)
  // In the middle of column 4; slice 18 of 40 lies 21.5 rows from the top, each of two units.
  expect([...coords]).toEqual([-0.5, 3, -0.5, -5])
  expect(faixas).toEqual([{ r: 0, g: 0, b: 255, inicio: 0, fim: 1 }])
  const axial = { ...escala, ay: 1, unitsH: 10 }
  // The slab around slice 20 catches both lines, each in the colour of its direction in space:
  // blue for the rising one, red for the one along x.
  const slab = segmentosNoCorte(preparo, {
    plano: 'axial',
    corte: 20,
    espessuraMm: 4,
    escala: axial,
    teto: 100,
  })
  expect(slab.faixas.map(({ r, b }) => [r, b])).toEqual([
    [0, 255],
    [255, 0],
  ])
  expect([...slab.coords.slice(4)]).toEqual([-4.5, -4.5, 4.5, -4.5])
  // The largest edge counts, rounded to a tenth and held between 0.5 and 10.
  expect(
    [
      [1.25, 0.7, 0.7],
      [0.3, 0.3, 0.3],
      [12, 1, 1],
    ].map((sizes) => espessuraPadraoMm(sizes as Triple)),
  ).toEqual([1.3, 0.5, 10])
})

// A turned grid of unequal voxels.
const DIMS = [14, 11, 9] as const
/**
 * The axes are not quite at right angles, so a transposed matrix would not do as the inverse.
 */
const TO_WORLD: Affine = [
  [0, -2, 0, 10],
  [1.5, 0, 0.3, -8],
  [0, 0.2, 3, -12],
  [0, 0, 0, 1],
]

/** Streamlines that wander in and out of the grid, in steps of less than half a voxel. */
function wandering(random: () => number): Tractogram {
  const lines = Array.from({ length: 400 }, () => {
    // Starts lie up to one voxel outside the grid, whose voxels reach from -0.5 to size - 0.5.
    const voxel = DIMS.map((size) => random() * (size + 2) - 1.5)
    const heading = [random() - 0.5, random() - 0.5, random() - 0.5]
    return Array.from({ length: 10 + Math.floor(30 * random()) }, () => {
      for (let axis = 0; axis < 3; axis++) {
        heading[axis]! += 0.3 * (random() - 0.5)
        // At most 0.45 voxel along an axis stays below the index's sampling step of 0.5, so no
        // samples are put between the points and the points alone decide which voxels are touched.
        voxel[axis]! += Math.max(-0.45, Math.min(0.45, heading[axis]!))
      }
      return TO_WORLD.slice(0, 3).map(([x, y, z, t]) => x * voxel[0]! + y * voxel[1]! + z * voxel[2]! + t)
    })
  })
  return tractogram(...lines)
}

test('regions select the streamlines that MRtrix selects, also while they are painted', () => {
  const folder = mkdtempSync(join(tmpdir(), 'streamlines-'))
  let seed = 7
  const random = () => {
    // The product stays far below 2 ** 53 and is exact, so each run gets the same streamlines.
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647
  }
  const { pontos, offsets } = wandering(random)
  const all = join(folder, 'all.tck')
  // `offsets` has 401 entries for 400 streamlines; the last key is cut off because no line begins
  // there.
  writeFileSync(all, montarTck(pontos, offsets, Uint32Array.from(offsets.keys()).subarray(0, 400)))

  const labels = new Uint8Array(DIMS[0] * DIMS[1] * DIMS[2])
  // The box excludes `to`. A later box takes voxels from an earlier one, and x runs fastest, as in
  // the index.
  const paint = (label: number, from: readonly number[], to: readonly number[]) => {
    for (let z = from[2]!; z < to[2]!; z++)
      for (let y = from[1]!; y < to[1]!; y++)
        for (let x = from[0]!; x < to[0]!; x++) labels[x + DIMS[0] * (y + DIMS[1] * z)] = label
  }
  // Built once and kept through the repainting: the index depends on the points and the grid, not
  // on the labels.
  const selector = new SelecionadorDeTratos(
    construirIndice(pontos, offsets, geometriaDoVolume([...DIMS], TO_WORLD)!),
  )
  const ofMrtrix = (roles: readonly (readonly [number, SelectionRole])[]) => {
    const options = roles.flatMap(([label, role]) => {
      const mask = join(folder, `${label}.mif`)
      writeFileSync(mask, maskFile(labels.map((value) => Number(value === label))))
      // `-ends_only` holds for all masks of a run, which is why `terminar` is tried without other
      // roles.
      return role === 'terminar'
        ? ['-include', mask, '-ends_only']
        : [role === 'incluir' ? '-include' : '-exclude', mask]
    })
    const out = join(folder, 'some.tck')
    execFileSync('tckedit', ['-quiet', '-force', all, out, ...options])
    return readFileSync(out)
  }

  paint(1, [2, 2, 2], [7, 6, 6])
  paint(2, [6, 3, 1], [12, 9, 7])
  paint(3, [0, 0, 0], [14, 11, 2])
  const roles: (readonly [number, SelectionRole])[][] = [
    [[1, 'incluir']],
    [[2, 'terminar']],
    [
      [1, 'incluir'],
      [2, 'incluir'],
      [3, 'excluir'],
    ],
  ]
  // The second stroke turns part of region 1 into region 2 in the same array, so the selector has
  // to notice voxels lost as well as gained.
  for (const stroke of [() => {}, () => paint(2, [3, 2, 2], [8, 5, 5])]) {
    stroke()
    for (const chosen of roles) {
      selector.definirRegioes(chosen.map(([id, papel]) => ({ id, papel })))
      const { quantos } = selector.atualizar(labels)
      // Two empty selections would agree without proving anything.
      expect(quantos).toBeGreaterThan(0)
      const theirs = ofMrtrix(chosen)
      const count = /^count: 0*(\d+)/m.exec(theirs.toString('latin1'))![1]
      expect(quantos).toBe(Number(count))
      // The very same ones: their points stand in the file one behind the other.
      const ours = montarTck(pontos, offsets, selector.indicesSelecionados())
      expect(dataOf(Buffer.from(ours)).equals(dataOf(theirs))).toBe(true)
    }
  }
  // No voxel has label 9. Excluding an empty region drops nobody, yet still counts as having a
  // region.
  selector.definirRegioes([{ id: 9, papel: 'excluir' }])
  expect(selector.atualizar(labels)).toMatchObject({ quantos: 400, vazias: [true], semRegioes: false })
  selector.definirRegioes([])
  expect(selector.atualizar(labels)).toMatchObject({ quantos: 400, semRegioes: true })
})

test('an exported file tells where its points begin, and holds only real ones', () => {
  const { pontos, offsets } = tractogram(
    [
      [1, 2, 3],
      [Number.NaN, 0, 0],
      [4, 5, 6],
    ],
    [[7, 8, 9]],
  )
  const file = Buffer.from(
    montarTck(pontos, offsets, new Uint32Array([1, 0]), [
      ['origem', 'é:\r\nb'],
      ['nada', ' : '],
    ]),
  )
  expect(file.toString('utf8')).toMatch(
    /^mrtrix tracks\ndatatype: Float32LE\ncount: 2\norigem: é b\nfile: \. \d+\nEND\n/,
  )
  const values = Array.from({ length: dataOf(file).length / 4 }, (_, i) => dataOf(file).readFloatLE(4 * i))
  const [end, last] = [Number.NaN, Infinity]
  expect(values).toEqual([7, 8, 9, end, end, end, 1, 2, 3, 4, 5, 6, end, end, end, last, last, last])
})

/**
 * Latin-1 gives one character per byte, so the binary part can't upset the search for the offset.
 */
function dataOf(tck: Buffer): Buffer {
  return tck.subarray(Number(/^file: \. (\d+)$/m.exec(tck.toString('latin1'))![1]))
}

function maskFile(mask: Uint8Array): Buffer {
  // The lengths of the matrix columns are the voxel sizes. MRtrix keeps them apart from the
  // directions, so the columns are divided by them, while the shift stays in millimetres.
  const sizes = [0, 1, 2].map((axis) => Math.hypot(...TO_WORLD.slice(0, 3).map((row) => row[axis]!)))
  const transform = TO_WORLD.slice(0, 3).map(
    (row) => `transform: ${[...row.slice(0, 3).map((v, i) => v / sizes[i]!), row[3]]}\n`,
  )
  // The header is padded to the 1024 bytes it names as the start of the data; the layout says that
  // x runs fastest, as `paint` fills it.
  const head = `mrtrix image\ndim: ${DIMS}\nvox: ${sizes}\nlayout: +0,+1,+2\ndatatype: UInt8\n${transform.join('')}file: . 1024\nEND\n`
  return Buffer.concat([Buffer.from(head.padEnd(1024)), mask])
}
