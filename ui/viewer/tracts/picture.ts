import { t } from '../../shell'
import { exigir, wasTaken } from '../gpu'
import { OWN_MEMORY } from '../kit'
import type { TractDrawParams } from './frame'

/** In pixels of the picture. */
export interface Tile {
  left: number
  top: number
  width: number
  height: number
}

/** What is left to be drawn of a tile. */
export interface Unfinished {
  /** Draws about so many indices more, and answers whether some are left. */
  add(indices: number): boolean
}

/** So much more memory than that takes no picture, however large it is. */
const TILE_SIDE = 2048
const PIECE_MS = 100
const FEWEST = 20_000
const POLL_MS = 4

/**
 * Draws a picture of any size out of sight, `finer` times finer at first: it has no other smooth edges. It comes tile by tile, and each of them in pieces: the page waits for none
 * of them, and the browser ends its drawing process when one takes too long. Throws when drawing is lost on the way.
 */
export async function drawPicture(
  gl: WebGL2RenderingContext,
  { width, height, finer }: { width: number; height: number; finer: number },
  begin: (tile: Tile) => Unfinished,
): Promise<HTMLCanvasElement> {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d', OWN_MEMORY)
  if (!context) throw new Error(t('tratos.captura.sem_contexto'))
  const [across, down] = [Math.min(TILE_SIDE, width), Math.min(TILE_SIDE, height)]
  const fine = createTarget(gl, finer * across, finer * down, true)
  const final = createTarget(gl, across, down, false)
  let indices = FEWEST
  try {
    for (let top = 0; top < height; top += down) {
      for (let left = 0; left < width; left += across) {
        const tile = {
          left,
          top,
          width: Math.min(across, width - left),
          height: Math.min(down, height - top),
        }
        gl.bindFramebuffer(gl.FRAMEBUFFER, fine.frame)
        const unfinished = begin(tile)
        for (let isLeft = true; isLeft; ) {
          gl.bindFramebuffer(gl.FRAMEBUFFER, fine.frame)
          isLeft = unfinished.add(indices)
          // On the screen the streamlines are drawn meanwhile, too.
          gl.bindFramebuffer(gl.FRAMEBUFFER, null)
          const took = await untilDrawn(gl)
          indices = Math.max(FEWEST, Math.round(indices * Math.max(0.25, Math.min(2, PIECE_MS / took))))
        }
        shrink(gl, fine.frame, final.frame, tile, finer)
        context.putImageData(await read(gl, final.frame, tile), left, top)
      }
    }
  } finally {
    fine.end()
    final.end()
  }
  return canvas
}

/** The part of a picture of `width` by `height` pixels that a tile shows, as a picture of its own. */
export function paramsOfTile(params: TractDrawParams, width: number, height: number, tile: Tile) {
  const { largura, altura, viewport } = params
  const [x, y] = [largura / width, altura / height]
  return {
    ...params,
    largura: tile.width * x,
    altura: tile.height * y,
    viewport: {
      ...viewport,
      panX: viewport.panX + (width / 2 - tile.left - tile.width / 2) * x,
      panY: viewport.panY + (height / 2 - tile.top - tile.height / 2) * y,
    },
  }
}

function createTarget(gl: WebGL2RenderingContext, width: number, height: number, hasDepth: boolean) {
  const frame = exigir(gl.createFramebuffer(), 'buffer')
  const stores: WebGLRenderbuffer[] = []
  const attach = (place: GLenum, format: GLenum) => {
    const store = exigir(gl.createRenderbuffer(), 'buffer')
    stores.push(store)
    gl.bindRenderbuffer(gl.RENDERBUFFER, store)
    gl.renderbufferStorage(gl.RENDERBUFFER, format, width, height)
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, place, gl.RENDERBUFFER, store)
  }
  const end = () => {
    gl.deleteFramebuffer(frame)
    for (const store of stores) gl.deleteRenderbuffer(store)
  }
  const taken = wasTaken(gl, () => {
    gl.bindFramebuffer(gl.FRAMEBUFFER, frame)
    attach(gl.COLOR_ATTACHMENT0, gl.RGBA8)
    if (hasDepth) attach(gl.DEPTH_ATTACHMENT, gl.DEPTH_COMPONENT24)
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  })
  if (!taken) {
    end()
    throw new Error(t('tratos.captura.sem_memoria'))
  }
  return { frame, end }
}

/** Upside down, too: the first row of a picture is its uppermost one. */
function shrink(
  gl: WebGL2RenderingContext,
  from: WebGLFramebuffer,
  to: WebGLFramebuffer,
  { width, height }: Tile,
  finer: number,
) {
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, from)
  gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, to)
  gl.blitFramebuffer(0, 0, finer * width, finer * height, 0, height, width, 0, gl.COLOR_BUFFER_BIT, gl.LINEAR)
  gl.bindFramebuffer(gl.FRAMEBUFFER, null)
}

async function read(gl: WebGL2RenderingContext, frame: WebGLFramebuffer, { width, height }: Tile) {
  const image = new ImageData(width, height)
  const buffer = gl.createBuffer()
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer)
  gl.bufferData(gl.PIXEL_PACK_BUFFER, image.data.length, gl.STREAM_READ)
  gl.bindFramebuffer(gl.FRAMEBUFFER, frame)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0)
  gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
  await untilDrawn(gl)
  // No picture holds more red than it is opaque. A browser that has lost its drawing process leaves it there.
  image.data[0] = 1
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer)
  gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, image.data)
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
  gl.deleteBuffer(buffer)
  if (gl.isContextLost() || image.data[0]! > image.data[3]!) throw lost()
  separateColours(image.data)
  return image
}

/** An image's colours are those of what covers a pixel, however little of it. */
function separateColours(pixels: Uint8ClampedArray) {
  for (let i = 3; i < pixels.length; i += 4) {
    const alpha = pixels[i]!
    if (alpha === 0 || alpha === 255) continue
    for (let channel = i - 3; channel < i; channel++) pixels[channel] = (pixels[channel]! * 255) / alpha
  }
}

/** Answers how long it took, in ms. */
async function untilDrawn(gl: WebGL2RenderingContext): Promise<number> {
  const begun = performance.now()
  const drawn = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  gl.flush()
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, POLL_MS))
    if (!drawn || gl.isContextLost()) throw lost()
    const state = gl.clientWaitSync(drawn, 0, 0)
    if (state === gl.WAIT_FAILED) throw lost()
    if (state !== gl.TIMEOUT_EXPIRED) break
  }
  gl.deleteSync(drawn)
  return performance.now() - begun
}

function lost(): Error {
  return new Error(t('tratos.captura.interrompida'))
}
