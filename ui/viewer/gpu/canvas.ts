import { gpuAbilities } from './abilities'
import { GpuFailure } from './program'

/** What a view draws with, in one context. */
export interface Drawing {
  draw(): void
  /** Hidden: leaves what is under way. It is asked to draw again when it is shown. */
  pause?(): void
  /** Frees what it took. The context may be lost. */
  end(): void
}

export interface GpuCanvasOptions {
  attributes?: WebGLContextAttributes
  /** Makes everything anew: a context that was lost or given back takes all of it along. */
  setUp(gl: WebGL2RenderingContext): Drawing
  onState(state: GpuCanvasState): void
}

export type GpuCanvasState =
  | { state: 'ready' }
  /** Hidden, and without a context until it is shown. */
  | { state: 'resting' }
  /** It was lost too often: the person may try again. */
  | { state: 'lost' }
  | { state: 'failed'; error: unknown }

/** A canvas that fills `parent`, and its context. */
export interface GpuCanvas {
  /** Draws at the next display frame, however often it is asked. */
  request(): void
  show(displayed: boolean): void
  /** After a loss or a failure. */
  retry(): void
  end(): void
}

/** The browser keeps 16 contexts and drops the oldest without asking. Others than ours may need some. */
const MAX_CONTEXTS = 12
const MAX_REBUILDS = 2
const REBUILDS_MS = 60_000

interface Holder {
  hiddenSince: number | null
  giveBack(): void
}

/** Those that have a context. */
const holders = new Set<Holder>()

export function createGpuCanvas(
  parent: HTMLElement,
  { attributes, setUp, onState }: GpuCanvasOptions,
): GpuCanvas {
  let current: { canvas: HTMLCanvasElement; gl: WebGL2RenderingContext; drawing: Drawing } | null = null
  let displayed = true
  /** Begins again by itself once it is shown. */
  let resting = false
  let frame = 0
  let rebuilds: number[] = []

  const draw = () => {
    frame = 0
    if (!current || current.gl.isContextLost()) return
    try {
      current.drawing.draw()
    } catch (error) {
      drop()
      onState({ state: 'failed', error })
    }
  }
  const request = () => {
    if (displayed && current) frame ||= requestAnimationFrame(draw)
  }
  const rest = () => {
    drop()
    resting = true
    onState({ state: 'resting' })
  }
  const holder: Holder = { hiddenSince: null, giveBack: rest }

  const drop = () => {
    cancelAnimationFrame(frame)
    frame = 0
    holders.delete(holder)
    if (!current) return
    const { canvas, gl, drawing } = current
    current = null
    canvas.removeEventListener('webglcontextlost', onLost)
    drawing.end()
    canvas.remove()
    gl.getExtension('WEBGL_lose_context')?.loseContext()
  }

  const begin = () => {
    drop()
    resting = false
    makeRoom()
    const canvas = document.createElement('canvas')
    const antialias = attributes?.antialias !== false && !gpuAbilities()?.software
    const gl = canvas.getContext('webgl2', { ...attributes, antialias })
    try {
      if (!gl || gl.isContextLost()) throw new GpuFailure(gpuAbilities() ? 'interrompido' : 'sem_webgl2')
      current = { canvas, gl, drawing: setUp(gl) }
    } catch (error) {
      gl?.getExtension('WEBGL_lose_context')?.loseContext()
      onState({ state: 'failed', error })
      return
    }
    holders.add(holder)
    canvas.addEventListener('webglcontextlost', onLost)
    parent.prepend(canvas)
    onState({ state: 'ready' })
    request()
  }

  const onLost = (event: Event) => {
    event.preventDefault()
    drop()
    // A picture too heavy for the driver would be lost and made anew for ever.
    const now = performance.now()
    rebuilds = rebuilds.filter((time) => now - time < REBUILDS_MS)
    if (rebuilds.length >= MAX_REBUILDS) onState({ state: 'lost' })
    else if (!displayed) rest()
    else {
      rebuilds.push(now)
      begin()
    }
  }

  begin()
  return {
    request,
    show(shown) {
      if (shown === displayed) return
      displayed = shown
      holder.hiddenSince = shown ? null : performance.now()
      if (!shown) {
        cancelAnimationFrame(frame)
        frame = 0
        current?.drawing.pause?.()
      } else if (resting) begin()
      else request()
    },
    retry() {
      rebuilds = []
      begin()
    },
    end: drop,
  }
}

/** Takes the context of whoever has been hidden longest. */
function makeRoom() {
  if (holders.size < MAX_CONTEXTS) return
  const hidden = [...holders].filter(({ hiddenSince }) => hiddenSince !== null)
  hidden.sort((a, b) => a.hiddenSince! - b.hiddenSince!)
  hidden[0]?.giveBack()
}
