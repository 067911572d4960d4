import type { RasterPicture } from '../../../shared/imaging'
import { t } from '../../shell'
import { pareceCinza } from './pixels'

/** A picture in memory. */
export interface Decoded {
  /** The size of the picture itself, also when it is drawn with fewer pixels. */
  width: number
  height: number
  canvas: HTMLCanvasElement
  reduced: boolean
  grey: boolean
}

// A canvas larger than these stays blank, without an error.
const MAX_PIXELS = 2 ** 28
const MAX_SIDE = 65_535
/** A picture that is too large is drawn with about this many pixels. */
const REDUCED_PIXELS = 2 ** 26

export async function decodePicture(raster: RasterPicture): Promise<Decoded> {
  const bitmap = await (raster.format === 'svg' ? drawn(raster) : decoded(raster)).catch(() => {
    throw new Error(t('raster.decodificacao.falhou'))
  })
  const { width, height } = bitmap
  const scale = scaleToFit(width, height)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error(t('raster.decodificacao.sem_contexto'))
  context.imageSmoothingQuality = 'medium'
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  bitmap.close()
  return { width, height, canvas, reduced: scale < 1, grey: isGrey(context) }
}

/** The file's own values: corrected for a display, they would no longer be what was measured. */
function decoded({ dataUrl }: RasterPicture): Promise<ImageBitmap> {
  return createImageBitmap(new Blob([bytesOf(dataUrl)]), { colorSpaceConversion: 'none' })
}

/** A drawing has no pixels of its own, and perhaps no size. */
async function drawn({ dataUrl, ...told }: RasterPicture): Promise<ImageBitmap> {
  const element = new Image()
  element.src = dataUrl
  await element.decode()
  return createImageBitmap(element, {
    resizeWidth: told.width || element.naturalWidth,
    resizeHeight: told.height || element.naturalHeight,
  })
}

/** The bytes of a data address. The page may not fetch one. */
export function bytesOf(dataUrl: string): Uint8Array<ArrayBuffer> {
  const text = atob(dataUrl.slice(dataUrl.indexOf(',') + 1))
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
}

/** What the file says at a pixel; null when the picture can't be read back, or only a reduced one is there. */
export function valueAt({ canvas, reduced, grey }: Decoded, x: number, y: number): string | null {
  if (reduced) return null
  try {
    const [red, green, blue] = canvas.getContext('2d')!.getImageData(x, y, 1, 1).data
    return grey ? String(red) : `${red}, ${green}, ${blue}`
  } catch {
    return null
  }
}

export function scaleToFit(width: number, height: number): number {
  if (width * height <= MAX_PIXELS && Math.max(width, height) <= MAX_SIDE) return 1
  return Math.min(1, MAX_SIDE / Math.max(width, height), Math.sqrt(REDUCED_PIXELS / (width * height)))
}

function isGrey(context: CanvasRenderingContext2D): boolean {
  const { width, height } = context.canvas
  try {
    return pareceCinza(context.getImageData(0, 0, width, height).data, width * height)
  } catch {
    return false
  }
}
