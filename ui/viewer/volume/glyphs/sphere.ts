import type { Triple } from '../../../../shared/imaging'

/** Directions spread evenly over a sphere, and which of them lie beside each other. */
export interface GeodesicSphere {
  /** Unit vectors. */
  direcoes: Float32Array
  vizinhos: number[][]
}

const GOLDEN = (1 + Math.sqrt(5)) / 2
const CORNERS: Triple[] = [
  [-1, GOLDEN, 0],
  [1, GOLDEN, 0],
  [-1, -GOLDEN, 0],
  [1, -GOLDEN, 0],
  [0, -1, GOLDEN],
  [0, 1, GOLDEN],
  [0, -1, -GOLDEN],
  [0, 1, -GOLDEN],
  [GOLDEN, 0, -1],
  [GOLDEN, 0, 1],
  [-GOLDEN, 0, -1],
  [-GOLDEN, 0, 1],
]
/** Of an icosahedron, by its corners. */
const FACES: Triple[] = [
  [0, 11, 5],
  [0, 5, 1],
  [0, 1, 7],
  [0, 7, 10],
  [0, 10, 11],
  [1, 5, 9],
  [5, 11, 4],
  [11, 10, 2],
  [10, 7, 6],
  [7, 1, 8],
  [3, 9, 4],
  [3, 4, 2],
  [3, 2, 6],
  [3, 6, 8],
  [3, 8, 9],
  [4, 9, 5],
  [2, 4, 11],
  [6, 2, 10],
  [8, 6, 7],
  [9, 8, 1],
]

/** An icosahedron whose faces are divided in four, so many times: 162 directions after two. */
export function esferaGeodesica(subdivisions = 2): GeodesicSphere {
  const points = CORNERS.map(unit)
  let faces = FACES
  for (let level = 0; level < subdivisions; level++) {
    const middles = new Map<string, number>()
    const between = (a: number, b: number) => {
      const edge = a < b ? `${a} ${b}` : `${b} ${a}`
      const known = middles.get(edge)
      if (known !== undefined) return known
      const [p, q] = [points[a]!, points[b]!]
      middles.set(edge, points.push(unit([p[0] + q[0], p[1] + q[1], p[2] + q[2]])) - 1)
      return points.length - 1
    }
    faces = faces.flatMap(([a, b, c]): Triple[] => {
      const [p, q, r] = [between(a, b), between(b, c), between(c, a)]
      return [
        [a, p, r],
        [b, q, p],
        [c, r, q],
        [p, q, r],
      ]
    })
  }
  const beside = points.map(() => new Set<number>())
  for (const face of faces) for (const a of face) for (const b of face) if (a !== b) beside[a]!.add(b)
  return { direcoes: new Float32Array(points.flat()), vizinhos: beside.map((all) => [...all]) }
}

function unit([x, y, z]: Triple): Triple {
  const length = Math.hypot(x, y, z)
  return [x / length, y / length, z / length]
}

/** A peak reaches half of the highest one. */
const RELATIVE_THRESHOLD = 0.5
/** Closer ones are one fibre. */
const MIN_SEPARATION = Math.cos((25 * Math.PI) / 180)
const MAX_PEAKS = 3

/** How many fibre orientations the amplitudes on the sphere tell apart, at most three. */
export function nufoDaFodf({ direcoes, vizinhos }: GeodesicSphere, amplitudes: Float32Array): number {
  let highest = 0
  for (let i = 0; i < amplitudes.length; i++) highest = Math.max(highest, amplitudes[i]!)
  if (!(highest > 0)) return 0
  const peaks = [...amplitudes.keys()]
    .filter((i) => {
      const amplitude = amplitudes[i]!
      return (
        amplitude >= RELATIVE_THRESHOLD * highest && !vizinhos[i]!.some((j) => amplitudes[j]! > amplitude)
      )
    })
    .sort((a, b) => amplitudes[b]! - amplitudes[a]!)
  const found: number[] = []
  for (const peak of peaks) {
    if (found.length === MAX_PEAKS) break
    // A direction and its opposite are one.
    if (found.every((other) => Math.abs(cosine(direcoes, peak, other)) < MIN_SEPARATION)) found.push(peak)
  }
  return found.length
}

function cosine(directions: Float32Array, a: number, b: number): number {
  let sum = 0
  for (let axis = 0; axis < 3; axis++) sum += directions[3 * a + axis]! * directions[3 * b + axis]!
  return sum
}
