import type { Camera } from '../gpu'
import type { BenchMesh } from './mesh'

/** Of a face that looks sideways, and what is added to one that looks at the viewer. */
export interface Light {
  ambient: number
  facing: number
}

/** Where the mesh lies in a picture of `width` by `height` pixels: its middle in the middle. */
export interface Framing {
  width: number
  height: number
  /** Pixels for a millimetre. */
  scale: number
}

export interface MeshPainter {
  /** Draws the mesh as the camera sees it. */
  paint(context: CanvasRenderingContext2D, camera: Camera, framing: Framing, colour: Colour): void
}

/** Answers red, green, blue and alpha of each face that is seen, as one number, for the light that falls on it. */
export type Colour = (faces: Uint32Array, light: Float32Array) => Uint32Array

interface Seen {
  camera: Camera
  framing: Framing
  /** For each pixel its place in `faces`, or `NO_FACE`. */
  pixels: Int32Array
  faces: Uint32Array
  light: Float32Array
}

/** A picture that needs more memory is drawn in strips. */
const STRIP_PIXELS = 4_000_000
const NO_FACE = -1

/**
 * Which face is seen in each pixel is found once for each position of the camera; other colours are only looked up.
 * Filling triangles one by one through the canvas takes twenty times as long.
 */
export function createMeshPainter(mesh: BenchMesh, light: Light): MeshPainter {
  let turned: { camera: Camera; points: Float32Array; facing: Float32Array } | null = null
  /** Of the last picture, when it was drawn in one piece. */
  let last: Seen | null = null
  let depths = new Float32Array()
  let spare = new Int32Array()
  let strip: ImageData | null = null
  const canvas = document.createElement('canvas')

  const see = (camera: Camera, framing: Framing, top: number, rows: number): Seen => {
    const isWhole = rows === framing.height
    const isSame = (['width', 'height', 'scale'] as const).every((key) => last?.framing[key] === framing[key])
    if (isWhole && isSame && last?.camera === camera) return last
    const count = framing.width * rows
    if (spare.length !== count) {
      spare = new Int32Array(count)
      depths = new Float32Array(count)
    }
    if (turned?.camera !== camera) turned = { camera, ...turn(mesh, camera) }
    findFaces(mesh, turned.points, framing, top, depths, spare)
    const seen = { camera, framing, pixels: spare, ...gather(mesh, turned.facing, spare, light) }
    last = isWhole ? seen : null
    return seen
  }

  return {
    paint(context, camera, framing, colour) {
      const { width, height } = framing
      const most = Math.max(1, Math.floor(STRIP_PIXELS / width))
      for (let top = 0; top < height; top += most) {
        const rows = Math.min(most, height - top)
        const { pixels, faces, light } = see(camera, framing, top, rows)
        const colours = colour(faces, light)
        if (strip?.width !== width || strip.height !== rows) {
          strip = new ImageData(width, rows)
          canvas.width = width
          canvas.height = rows
        }
        const out = new Uint32Array(strip.data.buffer)
        for (let i = 0; i < out.length; i++) {
          const place = pixels[i]!
          out[i] = place === NO_FACE ? 0 : colours[place]!
        }
        canvas.getContext('2d')!.putImageData(strip, 0, 0)
        context.drawImage(canvas, 0, top)
      }
    },
  }
}

/** As `colour` answers it. */
export function packColour(red: number, green: number, blue: number): number {
  return (0xff000000 | (blue << 16) | (green << 8) | red) >>> 0
}

function turn({ vertices, normais, nVertices }: BenchMesh, camera: Camera) {
  const [ax, ay, az, bx, by, bz, cx, cy, cz] = camera as unknown as number[]
  const points = new Float32Array(vertices.length)
  for (let i = 0; i < points.length; i += 3) {
    const x = vertices[i]!
    const y = vertices[i + 1]!
    const z = vertices[i + 2]!
    points[i] = ax! * x + ay! * y + az! * z
    points[i + 1] = bx! * x + by! * y + bz! * z
    points[i + 2] = cx! * x + cy! * y + cz! * z
  }
  const facing = new Float32Array(nVertices)
  for (let i = 0; i < nVertices; i++) {
    facing[i] = cx! * normais[3 * i]! + cy! * normais[3 * i + 1]! + cz! * normais[3 * i + 2]!
  }
  return { points, facing }
}

/** Lists the faces that pixels show, with their light, and has the pixels name the places in that list. */
function gather({ faces, nFaces }: BenchMesh, facing: Float32Array, pixels: Int32Array, light: Light) {
  const places = new Int32Array(nFaces)
  for (let i = 0; i < pixels.length; i++) if (pixels[i] !== NO_FACE) places[pixels[i]!] = 1
  // In the mesh's own order, in which the corners of neighbours lie together.
  const shown = new Uint32Array(nFaces)
  let count = 0
  for (let face = 0; face < nFaces; face++) {
    if (!places[face]) continue
    places[face] = count
    shown[count++] = face
  }
  for (let i = 0; i < pixels.length; i++) if (pixels[i] !== NO_FACE) pixels[i] = places[pixels[i]!]!
  const lights = new Float32Array(count)
  for (let i = 0; i < count; i++) {
    const first = 3 * shown[i]!
    const sum = facing[faces[first]!]! + facing[faces[first + 1]!]! + facing[faces[first + 2]!]!
    lights[i] = light.ambient + light.facing * Math.abs(sum / 3)
  }
  return { faces: shown.subarray(0, count), light: lights }
}

/** Writes the nearest face of each pixel from row `top` on. */
function findFaces(
  mesh: BenchMesh,
  points: Float32Array,
  { width, height, scale }: Framing,
  top: number,
  depths: Float32Array,
  seen: Int32Array,
) {
  depths.fill(-Infinity)
  seen.fill(NO_FACE)
  const { faces, nFaces, nVertices } = mesh
  const rows = seen.length / width
  const [left, up] = [width / 2, height / 2 - top]
  const showsBack = isWoundTheOtherWay(mesh, points)
  for (let face = 0; face < nFaces; face++) {
    const a = faces[3 * face]!
    const b = faces[3 * face + 1]!
    const c = faces[3 * face + 2]!
    if (a >= nVertices || b >= nVertices || c >= nVertices) continue
    const ax = left + points[3 * a]! * scale
    const ay = up - points[3 * a + 1]! * scale
    const bx = left + points[3 * b]! * scale
    const by = up - points[3 * b + 1]! * scale
    const cx = left + points[3 * c]! * scale
    const cy = up - points[3 * c + 1]! * scale
    // Rows grow downwards, so a face that looks at the viewer runs the other way round.
    const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
    if (!(area < 0) && !(showsBack && area > 0)) continue
    const firstX = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
    const lastX = Math.min(width - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
    const firstY = Math.max(0, Math.ceil(Math.min(ay, by, cy) - 0.5))
    const lastY = Math.min(rows - 1, Math.floor(Math.max(ay, by, cy) - 0.5))
    const za = points[3 * a + 2]!
    const zb = points[3 * b + 2]! - za
    const zc = points[3 * c + 2]! - za
    for (let y = firstY; y <= lastY; y++) {
      const py = y + 0.5 - ay
      for (let x = firstX; x <= lastX; x++) {
        const px = x + 0.5 - ax
        const towardsB = (px * (cy - ay) - py * (cx - ax)) / area
        const towardsC = (py * (bx - ax) - px * (by - ay)) / area
        if (towardsB < 0 || towardsC < 0 || towardsB + towardsC > 1) continue
        const depth = za + towardsB * zb + towardsC * zc
        const pixel = y * width + x
        if (depth <= depths[pixel]!) continue
        depths[pixel] = depth
        seen[pixel] = face
      }
    }
  }
}

/** Some programs write faces so that hardly any looks at the viewer: then all of them are drawn. */
function isWoundTheOtherWay({ faces, nFaces }: BenchMesh, points: Float32Array): boolean {
  let facing = 0
  for (let face = 0; face < nFaces; face++) {
    const [a, b, c] = [3 * faces[3 * face]!, 3 * faces[3 * face + 1]!, 3 * faces[3 * face + 2]!]
    const across = (points[b]! - points[a]!) * (points[c + 1]! - points[a + 1]!)
    if (across - (points[b + 1]! - points[a + 1]!) * (points[c]! - points[a]!) > 0) facing++
  }
  return facing < 0.05 * nFaces
}
