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
  /**
   * Draws the mesh as the camera sees it. `colour` answers red, green, blue and alpha of each face, as one number, for
   * its light; it is asked for all of them at once.
   */
  paint(
    context: CanvasRenderingContext2D,
    camera: Camera,
    framing: Framing,
    colour: (light: Float32Array) => Uint32Array,
  ): void
}

/** A picture that needs more memory is drawn in strips. */
const STRIP_PIXELS = 4_000_000
const NO_FACE = -1

/**
 * Which face is seen in each pixel is found once for each position of the camera; other colours are only looked up.
 * Filling triangles one by one through the canvas takes twenty times as long.
 */
export function createMeshPainter(mesh: BenchMesh, light: Light): MeshPainter {
  let turned: { camera: Camera; points: Float32Array; luz: Float32Array } | null = null
  /** Of the last picture, when it was drawn in one piece. */
  let seen: { camera: Camera; framing: Framing; faces: Int32Array } | null = null
  let depths = new Float32Array()
  let strip: ImageData | null = null
  const canvas = document.createElement('canvas')

  const facesOf = (camera: Camera, framing: Framing, top: number, rows: number): Int32Array => {
    const isWhole = rows === framing.height
    const isSame = (['width', 'height', 'scale'] as const).every((key) => seen?.framing[key] === framing[key])
    if (isWhole && isSame && seen?.camera === camera) return seen.faces
    const count = framing.width * rows
    if (depths.length !== count) depths = new Float32Array(count)
    const faces = seen?.faces.length === count ? seen.faces : new Int32Array(count)
    seen = null
    findFaces(mesh, turned!.points, framing, top, depths, faces)
    if (isWhole) seen = { camera, framing, faces }
    return faces
  }

  return {
    paint(context, camera, framing, colour) {
      if (turned?.camera !== camera) turned = { camera, ...turn(mesh, camera, light) }
      const colours = colour(turned.luz)
      const { width, height } = framing
      const most = Math.max(1, Math.floor(STRIP_PIXELS / width))
      for (let top = 0; top < height; top += most) {
        const rows = Math.min(most, height - top)
        const faces = facesOf(camera, framing, top, rows)
        if (strip?.width !== width || strip.height !== rows) {
          strip = new ImageData(width, rows)
          canvas.width = width
          canvas.height = rows
        }
        const pixels = new Uint32Array(strip.data.buffer)
        for (let i = 0; i < pixels.length; i++) {
          const face = faces[i]!
          pixels[i] = face === NO_FACE ? 0 : colours[face]!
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

function turn({ vertices, normais, faces, nFaces, nVertices }: BenchMesh, camera: Camera, light: Light) {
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
  const luz = new Float32Array(nFaces)
  for (let face = 0; face < nFaces; face++) {
    const sum = facing[faces[3 * face]!]! + facing[faces[3 * face + 1]!]! + facing[faces[3 * face + 2]!]!
    luz[face] = light.ambient + light.facing * Math.abs(sum / 3)
  }
  return { points, luz }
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
