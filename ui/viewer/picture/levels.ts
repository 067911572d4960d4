import type { ColormapName } from '../../../shared/constants'
import { getColormap } from '../../shell'
import { createLayer, sliceToImageData } from '../kit'
import type { Decoded } from './decode'
import { luminancia } from './pixels'

export const MAPA_ORIGINAL = 'original'
export type PictureColormap = ColormapName | typeof MAPA_ORIGINAL

const MAX_PIXELS_MAPA = 40_000_000
/** A picture with fewer pixels is drawn quickly enough at any size. */
const SMALL = 1_000_000

/** A picture, and again at half, a quarter… of its size: so a large one is drawn small as quickly, and smoothly. */
export type Levels = readonly HTMLCanvasElement[]

/** The levels of a picture in each of its colour maps. What only depends on the picture is worked out once. */
export function createLevels({ canvas, grey }: Decoded): (mapa: PictureColormap) => Levels {
  const { width, height } = canvas
  const own = halvings(canvas)
  const layer = createLayer()
  let luminance: Float32Array | undefined
  return (mapa) => {
    if (mapa === MAPA_ORIGINAL || !grey || width * height > MAX_PIXELS_MAPA) return own
    luminance ??= luminancia(canvas.getContext('2d')!.getImageData(0, 0, width, height).data, width * height)
    const samples = luminance
    layer.show(mapa, (last) =>
      sliceToImageData(samples, width, height, 0, 255, getColormap(mapa), false, last),
    )
    return halvings(layer.canvas)
  }
}

/** The smallest level that has a pixel for each one on the display. */
export function levelFor(levels: Levels, displayedWidth: number): HTMLCanvasElement {
  return levels.findLast(({ width }) => width >= displayedWidth) ?? levels[0]!
}

function halvings(canvas: HTMLCanvasElement): Levels {
  const levels = [canvas]
  for (let last = canvas; last.width * last.height > SMALL && Math.min(last.width, last.height) > 1; ) {
    const half = document.createElement('canvas')
    half.width = last.width >> 1
    half.height = last.height >> 1
    half.getContext('2d')?.drawImage(last, 0, 0, half.width, half.height)
    levels.push(half)
    last = half
  }
  return levels
}
