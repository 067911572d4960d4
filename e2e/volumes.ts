export interface MadeVolumes {
  dims: [number, number, number]
  /** In the page's language: makes a voxel of its position "i" and the file's "path". */
  value: string
  /** From voxels to millimetres; by itself a voxel is 1 mm wide. */
  affine?: number[][]
  orientation?: [string, string, string]
  /** In the page's language: what is said of a file's values in place of what is true of them. */
  range?: string
}

const UPRIGHT = [
  [1, 0, 0, 0],
  [0, 1, 0, 0],
  [0, 0, 1, 0],
  [0, 0, 0, 1],
]

/** For the page to run: whichever volume is asked for, it is this one. */
export function answerVolumes({
  dims,
  value,
  affine = UPRIGHT,
  orientation = ['R', 'A', 'S'],
  range,
}: MadeVolumes) {
  const voxel = [0, 1, 2].map((axis) => Math.hypot(...affine.slice(0, 3).map((row) => row[axis]!)))
  const header = {
    dims: [...dims, 1],
    pixDims: [...voxel, 0],
    datatypeCode: 4,
    datatypeName: 'int16',
    units: 'mm',
    scl_slope: 1,
    scl_inter: 0,
    calMin: 0,
    calMax: 0,
    description: '',
    qformCode: 0,
    sformCode: 1,
    affine,
    orientation,
    littleEndian: true,
    voxOffset: 352,
  }
  return `fake.answer({
    imgNifti(path) {
      const dims = ${JSON.stringify(dims)}
      const data = Float32Array.from({ length: ${dims[0] * dims[1] * dims[2]} }, (_, i) => (${value}))
      const [min, max] = [data.reduce((a, b) => Math.min(a, b)), data.reduce((a, b) => Math.max(a, b))]
      const mean = data.reduce((a, b) => a + b) / data.length
      const std = Math.sqrt(data.reduce((sum, each) => sum + (each - mean) ** 2, 0) / data.length)
      const histogram = { bins: [min, mean, max], counts: [1, 1, 1].map((share) => (share * data.length) / 3) }
      const nonZeroVoxels = data.filter(Boolean).length
      const stats = { min, max, p2: min, p98: max, mean, std, histogram, nonZeroVoxels, ...(${range ?? 'null'}) }
      return { ok: true, data: { filePath: path, header: ${JSON.stringify(header)}, stats, dims, timePoints: 1, data } }
    },
  })`
}
