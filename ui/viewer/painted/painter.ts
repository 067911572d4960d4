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
  /** Draws the mesh as the camera sees it, over `background`, like "#070b14". Without one the rest is transparent. */
  paint(
    context: CanvasRenderingContext2D,
    camera: Camera,
    framing: Framing,
    background: string | null,
    colour: Colour,
  ): void
}

/**
 * Writes red, green, blue and alpha of each face that is seen as one number. Given are the three corners of each, and
 * the light that falls on it.
 */
export type Colour = (corners: Uint32Array, light: Float32Array, out: Uint32Array) => void

/** How the camera sees the mesh, whatever the size of the picture. */
interface Turned {
  camera: Camera
  points: Float32Array
  /** How much each corner looks at the viewer. */
  facing: Float32Array
  /** The least and the most of x, then of y. */
  extent: [number, number, number, number]
}

/** A part of the picture, in its pixels. */
interface Box {
  left: number
  top: number
  width: number
  height: number
}

interface Seen {
  camera: Camera
  framing: Framing
  /** For each pixel of the box the place of its face in the lists below. The first place stands for no face. */
  pixels: Int32Array
  corners: Uint32Array
  light: Float32Array
  colours: Uint32Array
}

/** A picture that needs more memory is drawn in strips. */
const STRIP_PIXELS = 4_000_000
const NO_FACE = -1

/**
 * Which face is seen in each pixel is found once for each position of the camera; other colours are only looked up.
 * Filling triangles one by one through the canvas takes twenty times as long.
 */
export function createMeshPainter(mesh: BenchMesh, light: Light): MeshPainter {
  let turned: Turned | null = null
  /** Of the last picture, when it was drawn in one piece. */
  let last: Seen | null = null
  let depths = new Float32Array()
  let spare = new Int32Array()
  let strip: ImageData | null = null

  const see = (camera: Camera, framing: Framing, box: Box, isWhole: boolean): Seen => {
    const isSame = (['width', 'height', 'scale'] as const).every((key) => last?.framing[key] === framing[key])
    if (isWhole && isSame && last?.camera === camera) return last
    const count = box.width * box.height
    if (spare.length !== count) {
      spare = new Int32Array(count)
      depths = new Float32Array(count)
    }
    findFaces(mesh, turned!.points, framing, box, depths, spare)
    const seen = { camera, framing, pixels: spare, ...gather(mesh, turned!.facing, spare, light) }
    last = isWhole ? seen : null
    return seen
  }

  return {
    paint(context, camera, framing, background, colour) {
      if (turned?.camera !== camera) turned = turn(mesh, camera)
      if (background) {
        context.fillStyle = background
        context.fillRect(0, 0, framing.width, framing.height)
      }
      const { left, top, width, height } = boxOf(turned, framing)
      if (!(width > 0 && height > 0)) return
      const most = Math.max(1, Math.floor(STRIP_PIXELS / width))
      // Pixels are put where they are told to, whatever the context's transform.
      const { e, f } = context.getTransform()
      for (let from = top; from < top + height; from += most) {
        const rows = Math.min(most, top + height - from)
        const box = { left, top: from, width, height: rows }
        const { pixels, corners, light, colours } = see(camera, framing, box, rows === height)
        colour(corners, light, colours)
        colours[0] = background ? parseColour(background) : 0
        if (strip?.width !== width || strip.height !== rows) strip = new ImageData(width, rows)
        lookUp(pixels, colours, new Uint32Array(strip.data.buffer))
        context.putImageData(strip, e + left, f + from)
      }
    },
  }
}

function lookUp(places: Int32Array, colours: Uint32Array, out: Uint32Array) {
  for (let i = 0; i < out.length; i++) out[i] = colours[places[i]!]!
}

/** What the mesh covers of the picture. */
function boxOf({ extent: [west, east, south, north] }: Turned, { width, height, scale }: Framing): Box {
  const left = Math.max(0, Math.floor(width / 2 + west * scale))
  const top = Math.max(0, Math.floor(height / 2 - north * scale))
  const right = Math.min(width, Math.ceil(width / 2 + east * scale))
  const bottom = Math.min(height, Math.ceil(height / 2 - south * scale))
  return { left, top, width: right - left, height: bottom - top }
}

function parseColour(text: string): number {
  const value = Number.parseInt(text.slice(1), 16)
  return packColour(value >> 16, (value >> 8) & 0xff, value & 0xff)
}

/** Red, green and blue in one number, as an image holds them. */
export function packColour(red: number, green: number, blue: number): number {
  return (0xff000000 | (blue << 16) | (green << 8) | red) >>> 0
}

function turn({ vertices, normais, nVertices }: BenchMesh, camera: Camera): Turned {
  const [ax, ay, az, bx, by, bz, cx, cy, cz] = camera as unknown as number[]
  const points = new Float32Array(vertices.length)
  let [west, east, south, north] = [Infinity, -Infinity, Infinity, -Infinity]
  for (let i = 0; i < points.length; i += 3) {
    const x = vertices[i]!
    const y = vertices[i + 1]!
    const z = vertices[i + 2]!
    const across = ax! * x + ay! * y + az! * z
    const up = bx! * x + by! * y + bz! * z
    if (across < west) west = across
    if (across > east) east = across
    if (up < south) south = up
    if (up > north) north = up
    points[i] = across
    points[i + 1] = up
    points[i + 2] = cx! * x + cy! * y + cz! * z
  }
  const facing = new Float32Array(nVertices)
  for (let i = 0; i < nVertices; i++) {
    facing[i] = cx! * normais[3 * i]! + cy! * normais[3 * i + 1]! + cz! * normais[3 * i + 2]!
  }
  return { camera, points, facing, extent: [west, east, south, north] }
}

/** Lists the faces that pixels show, with their light, and has the pixels name the places in that list. */
function gather({ faces, nFaces }: BenchMesh, facing: Float32Array, pixels: Int32Array, light: Light) {
  const places = new Int32Array(nFaces)
  for (let i = 0; i < pixels.length; i++) if (pixels[i] !== NO_FACE) places[pixels[i]!] = 1
  // In the mesh's own order, in which the corners of neighbours lie together.
  let count = 1
  for (let face = 0; face < nFaces; face++) if (places[face]) places[face] = count++
  for (let i = 0; i < pixels.length; i++) pixels[i] = pixels[i] === NO_FACE ? 0 : places[pixels[i]!]!
  const corners = new Uint32Array(3 * count)
  const lights = new Float32Array(count)
  for (let face = 0; face < nFaces; face++) {
    const place = places[face]!
    if (!place) continue
    const [a, b, c] = [faces[3 * face]!, faces[3 * face + 1]!, faces[3 * face + 2]!]
    corners[3 * place] = a
    corners[3 * place + 1] = b
    corners[3 * place + 2] = c
    lights[place] = light.ambient + light.facing * Math.abs((facing[a]! + facing[b]! + facing[c]!) / 3)
  }
  return { corners, light: lights, colours: new Uint32Array(count) }
}

/** Writes the nearest face of each pixel of the box. */
function findFaces(
  mesh: BenchMesh,
  points: Float32Array,
  { width: whole, height: high, scale }: Framing,
  { left: first, top, width, height }: Box,
  depths: Float32Array,
  seen: Int32Array,
) {
  depths.fill(-Infinity)
  seen.fill(NO_FACE)
  const { faces, nFaces, nVertices } = mesh
  const [left, up] = [whole / 2 - first, high / 2 - top]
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
    const lastY = Math.min(height - 1, Math.floor(Math.max(ay, by, cy) - 0.5))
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
