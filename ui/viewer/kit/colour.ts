import type { Colormap } from '../../shell'

const OPAQUE = 255
const WHITE = rgba(255, 255, 255, OPAQUE)
const MAGENTA = [255, 0, 255] as const

/**
 * Paints numbers through a colour map: `low` and what lies below takes its first colour, `high` and above its last.
 * Fills `target` when that has the right size, so that a film needs one picture only.
 */
export function sliceToImageData(
  samples: ArrayLike<number>,
  width: number,
  height: number,
  low: number,
  high: number,
  colormap: Colormap,
  invert = false,
  target?: ImageData,
): ImageData {
  const image = imageOf(width, height, target)
  paintSlice(samples, low, scaleOf(low, high), colours(colormap, invert), pixelsOf(image))
  return image
}

/** As `sliceToImageData`, for what lies over another picture: below `low` it lets that shine through. */
export function fatiaParaImagemComAlfa(
  samples: ArrayLike<number>,
  width: number,
  height: number,
  low: number,
  high: number,
  colormap: Colormap,
  reuse?: ImageData,
): ImageData {
  const image = imageOf(width, height, reuse)
  paintAbove(samples, low, scaleOf(low, high), colours(colormap, false), pixelsOf(image))
  return image
}

/**
 * The same for a map around zero, by the values' amounts: the colour map's first half is for negative ones, from the
 * strongest to `low`, its second half for positive ones, from there to the strongest. Zero never covers anything.
 */
export function signedToImageData(
  samples: ArrayLike<number>,
  width: number,
  height: number,
  low: number,
  high: number,
  colormap: Colormap,
  reuse?: ImageData,
): ImageData {
  const image = imageOf(width, height, reuse)
  paintBothSigns(samples, low, 128 / (high - low), colours(colormap, false), pixelsOf(image))
  return image
}

/**
 * Paints each label in its colour; labels without one are hidden. A preview lies over what no visible label covers, in
 * stripes of a colour and white: on bright ground as on dark, one of the two is seen.
 */
export function rotulosParaImagem(
  labels: Uint8Array,
  preview: Uint8Array | null,
  width: number,
  height: number,
  colors: Readonly<Record<number, string>>,
  previewColor: string,
  reuse?: ImageData,
): ImageData {
  const image = imageOf(width, height, reuse)
  const pixels = pixelsOf(image)
  const table = new Uint32Array(256)
  for (const [label, color] of Object.entries(colors)) {
    if (Number(label) !== 0) table[Number(label)] = rgba(...corParaRgb(color), OPAQUE)
  }
  for (let i = 0; i < pixels.length; i++) pixels[i] = table[labels[i]!]!
  if (preview) paintStripes(preview, width, rgba(...corParaRgb(previewColor), OPAQUE), pixels)
  return image
}

/** "#4cd964", with or without its sign. Magenta for anything else, so that a wrong colour is seen. */
export function corParaRgb(color: string): readonly [red: number, green: number, blue: number] {
  const digits = /^#?([0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return MAGENTA
  const value = Number.parseInt(digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

function paintSlice(
  samples: ArrayLike<number>,
  low: number,
  scale: number,
  table: Uint32Array,
  pixels: Uint32Array,
) {
  const first = table[0]!
  const last = table[255]!
  for (let i = 0; i < pixels.length; i++) {
    const sample = samples[i]!
    const at = (sample - low) * scale
    // An infinite sample is no measurement: it takes the first colour, as NaN does.
    pixels[i] = at > 0 ? (at < 255 ? table[at | 0]! : Number.isFinite(sample) ? last : first) : first
  }
}

function paintAbove(
  samples: ArrayLike<number>,
  low: number,
  scale: number,
  table: Uint32Array,
  pixels: Uint32Array,
) {
  const first = table[0]!
  const last = table[255]!
  for (let i = 0; i < pixels.length; i++) {
    const sample = samples[i]!
    const at = (sample - low) * scale
    if (!(sample >= low && sample < Infinity)) pixels[i] = 0
    else pixels[i] = at > 0 ? (at < 255 ? table[at | 0]! : last) : first
  }
}

function paintBothSigns(
  samples: ArrayLike<number>,
  low: number,
  scale: number,
  table: Uint32Array,
  pixels: Uint32Array,
) {
  for (let i = 0; i < pixels.length; i++) {
    const sample = samples[i]!
    const amount = Math.abs(sample)
    if (!(amount >= low && amount > 0 && amount < Infinity)) {
      pixels[i] = 0
      continue
    }
    const at = Math.min(127, (amount - low) * scale) | 0
    pixels[i] = table[sample > 0 ? 128 + at : 127 - at]!
  }
}

function paintStripes(preview: Uint8Array, width: number, colour: number, pixels: Uint32Array) {
  for (let i = 0; i < pixels.length; i++) {
    if (pixels[i] !== 0 || preview[i] === 0) continue
    const isColoured = ((i % width) + Math.floor(i / width)) % 3 > 0
    pixels[i] = isColoured ? colour : WHITE
  }
}

function scaleOf(low: number, high: number): number {
  return high === low ? 0 : 255 / (high - low)
}

/** A colour map's entries as whole pixels, so that painting one is a single store. */
function colours(colormap: Colormap, invert: boolean): Uint32Array {
  const table = new Uint32Array(256)
  for (let i = 0; i < 256; i++) {
    const at = 3 * (invert ? 255 - i : i)
    table[i] = rgba(colormap[at]!, colormap[at + 1]!, colormap[at + 2]!, OPAQUE)
  }
  return table
}

/** As it lies in memory; every machine we run on has its lowest byte first. */
function rgba(red: number, green: number, blue: number, alpha: number): number {
  return ((alpha << 24) | (blue << 16) | (green << 8) | red) >>> 0
}

function imageOf(width: number, height: number, reuse: ImageData | undefined): ImageData {
  return reuse?.width === width && reuse.height === height ? reuse : new ImageData(width, height)
}

function pixelsOf({ data }: ImageData): Uint32Array {
  return new Uint32Array(data.buffer, data.byteOffset, data.length / 4)
}
