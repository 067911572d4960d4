import { exigir, GpuFailure, wasTaken } from '../gpu'
import { resizeCanvas } from '../kit'
import type { Frame } from './frame'

/** Two wait at a time: input comes in between, and no driver gives up on a picture. */
const STRIP_MS = 20
const POLL_MS = 4
const SLOW_MS = 100

/** Draws whole pictures in strips, out of sight, and shows each once it is complete. */
export interface WholePictures {
  begin(frame: Frame, paint: (frame: Frame) => void): void
  /** Nobody would wait for it without seeing anything. */
  isSlow(frame: Frame): boolean
  /** Answers whether there was something left to draw. */
  leave(): boolean
  end(): void
}

export function createWholePictures(gl: WebGL2RenderingContext): WholePictures {
  const texture = exigir(gl.createTexture(), 'textura')
  const target = exigir(gl.createFramebuffer(), 'textura')
  let size = { width: 0, height: 0 }
  let timer = 0
  /** Of the dearest rows lately: tissue begins without a sign. */
  let msPerRow = 2

  const resize = ({ width, height }: Frame) => {
    if (size.width === width && size.height === height) return
    gl.bindTexture(gl.TEXTURE_2D, texture)
    const taken = wasTaken(gl, () =>
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null),
    )
    if (!taken) throw new GpuFailure('textura')
    gl.bindFramebuffer(gl.FRAMEBUFFER, target)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    size = { width, height }
  }

  const show = ({ width, height }: Frame) => {
    resizeCanvas(gl.canvas, width, height)
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, target)
    gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, null)
    gl.blitFramebuffer(0, 0, width, height, 0, 0, width, height, gl.COLOR_BUFFER_BIT, gl.NEAREST)
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  }

  const leave = () => {
    clearTimeout(timer)
    const left = timer !== 0
    timer = 0
    return left
  }

  return {
    begin(frame, paint) {
      leave()
      resize(frame)
      let painted = 0
      let lastDone = performance.now()
      const strips: { drawn: WebGLSync; rows: number }[] = []
      const addStrip = () => {
        const rows = Math.min(frame.height - painted, Math.max(4, Math.floor(STRIP_MS / msPerRow)))
        if (rows === 0) return
        gl.bindFramebuffer(gl.FRAMEBUFFER, target)
        gl.enable(gl.SCISSOR_TEST)
        gl.scissor(0, painted, frame.width, rows)
        paint(frame)
        gl.disable(gl.SCISSOR_TEST)
        gl.bindFramebuffer(gl.FRAMEBUFFER, null)
        strips.push({ drawn: gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)!, rows })
        gl.flush()
        painted += rows
      }
      const poll = () => {
        timer = 0
        if (gl.isContextLost()) return
        const { drawn, rows } = strips[0]!
        if (gl.clientWaitSync(drawn, 0, 0) !== gl.TIMEOUT_EXPIRED) {
          gl.deleteSync(drawn)
          strips.shift()
          const now = performance.now()
          msPerRow = Math.max((now - lastDone) / rows, 0.8 * msPerRow)
          lastDone = now
          addStrip()
        }
        if (strips.length > 0) timer = window.setTimeout(poll, POLL_MS)
        else show(frame)
      }
      // The second waits behind the first, so that the card is never idle between two.
      addStrip()
      addStrip()
      timer = window.setTimeout(poll, POLL_MS)
    },
    isSlow: ({ height }) => msPerRow * height > SLOW_MS,
    leave,
    end() {
      leave()
      if (gl.isContextLost()) return
      gl.deleteTexture(texture)
      gl.deleteFramebuffer(target)
    },
  }
}
