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
  /** The file has 16 bits for each value, of which the canvas keeps the upper 8. */
  deep: boolean
  grey: boolean
}

// A canvas larger than these stays blank, without an error.
const MAX_PIXELS = 2 ** 28
const MAX_SIDE = 65_535
/** A picture that is too large is drawn with about this many pixels. */
const REDUCED_PIXELS = 2 ** 26

export async function decodePicture(raster: RasterPicture): Promise<Decoded> {
  const { image, width, height } = await (raster.format === 'svg' ? drawn(raster) : decoded(raster)).catch(
    () => {
      throw new Error(t('raster.decodificacao.falhou'))
    },
  )
  const scale = scaleToFit(width, height)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error(t('raster.decodificacao.sem_contexto'))
  context.imageSmoothingQuality = 'medium'
  drawOnWhite(context, image)
  if (image instanceof ImageBitmap) image.close()
  return { width, height, canvas, reduced: scale < 1, deep: isDeep(raster), grey: isGrey(context) }
}

/** Figures often have no ground of their own: they are made for paper. */
export function drawOnWhite(context: CanvasRenderingContext2D, image: CanvasImageSource) {
  const { width, height } = context.canvas
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.drawImage(image, 0, 0, width, height)
}

interface Drawable {
  image: CanvasImageSource
  width: number
  height: number
}

/** The file's own values: corrected for a display, they would no longer be what was measured. */
async function decoded({ dataUrl }: RasterPicture): Promise<Drawable> {
  const image = await createImageBitmap(new Blob([bytesOf(dataUrl)]), { colorSpaceConversion: 'none' })
  return { image, width: image.width, height: image.height }
}

/** A drawing has no pixels of its own, and perhaps no size. */
async function drawn(raster: RasterPicture): Promise<Drawable> {
  const { dataUrl, width, height } = raster.width && raster.height ? raster : await framed(raster.dataUrl)
  const image = new Image()
  image.src = dataUrl
  await image.decode()
  return { image, width: width || image.naturalWidth, height: height || image.naturalHeight }
}

/** Browsers cut a drawing that doesn't say how far it reaches at 300 × 150. It gets a frame around all that it shows. */
async function framed(dataUrl: string): Promise<Pick<RasterPicture, 'dataUrl' | 'width' | 'height'>> {
  const text = new TextDecoder().decode(bytesOf(dataUrl))
  const { default: purifier } = await import('dompurify')
  // Only what is part of the page can be measured.
  const measured = document.createElement('div')
  measured.innerHTML = purifier.sanitize(text, { USE_PROFILES: { svg: true } })
  document.body.append(measured)
  const box = measured.querySelector('svg')?.getBBox()
  measured.remove()
  if (!box?.width || !box.height) return { dataUrl, width: 0, height: 0 }
  // Lines reach beyond the box by half their thickness.
  const margin = 0.02 * Math.max(box.width, box.height)
  const [width, height] = [box.width, box.height].map((side) => Math.ceil(side + 2 * margin)) as [
    number,
    number,
  ]
  const drawing = new DOMParser().parseFromString(text, 'image/svg+xml')
  const limits = [box.x - margin, box.y - margin, width, height]
  drawing.documentElement.setAttribute('viewBox', limits.join(' '))
  const source = new XMLSerializer().serializeToString(drawing)
  return { dataUrl: `data:image/svg+xml,${encodeURIComponent(source)}`, width, height }
}

/** By the place in a PNG's header that says how many bits a value has. */
function isDeep({ format, dataUrl }: RasterPicture): boolean {
  const start = dataUrl.indexOf(',') + 1
  return format === 'png' && atob(dataUrl.slice(start, start + 36)).charCodeAt(24) === 16
}

/** The bytes of a data address. The page may not fetch one. */
export function bytesOf(dataUrl: string): Uint8Array<ArrayBuffer> {
  const text = atob(dataUrl.slice(dataUrl.indexOf(',') + 1))
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return bytes
}

/** What the file says at a pixel; null when the picture can't be read back, or only a reduced one is there. */
export function valueAt({ canvas, reduced, deep, grey }: Decoded, x: number, y: number): string | null {
  if (reduced) return null
  try {
    const [red, green, blue] = canvas.getContext('2d')!.getImageData(x, y, 1, 1).data
    const valor = grey ? String(red) : `${red}, ${green}, ${blue}`
    return deep ? t('raster.info.oito_bits', { valor }) : valor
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
