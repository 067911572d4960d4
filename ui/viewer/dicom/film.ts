import type { StoreApi } from 'zustand'
import type { Frames } from './frames'
import { advanceFilm } from './moves'
import { chaveQuadro, type DicomState, instanceOf, quadroPedido } from './state'

export const MIN_FPS = 1
export const MAX_FPS = 30

/**
 * Plays what the state's `film` says. An image stays for its time, and until the next one has come: slow ones play
 * slowly, none is left out, and after a pause none comes late. Call the answer whenever the state has changed, and with
 * `false` to stop for good.
 */
export function createFilm(store: StoreApi<DicomState>, frames: Frames) {
  let playing: string | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let dueAt = 0
  /** The image on display is having its time. */
  let turn: object | null = null

  return (goesOn = true) => {
    const state = store.getState()
    const periodMs = periodOf(state)
    const film = goesOn && state.film ? `${state.film} ${periodMs}` : null
    if (film !== playing) {
      playing = film
      clearTimeout(timer)
      turn = null
      dueAt = performance.now()
    }
    if (!film || turn || isLoading(state)) return
    const coming = advanceFilm(state)
    if (!coming || !instanceOf(state, 'a')?.supported) {
      store.setState({ film: null })
      return
    }
    const now = performance.now()
    // Counted from when this one was due, so that late timers don't slow the film down.
    dueAt = Math.max(dueAt + periodMs, now + periodMs / 2)
    const ahead = readAhead({ ...state, ...coming }, frames)
    const mine = {}
    turn = mine
    timer = setTimeout(async () => {
      await ahead
      if (turn !== mine) return
      turn = null
      const latest = store.getState()
      if (!isLoading(latest)) store.setState(advanceFilm(latest) ?? { film: null })
    }, dueAt - now)
  }
}

function isLoading({ a, b }: DicomState): boolean {
  return a.frameLoading || b.frameLoading
}

function periodOf({ film, fps, quadrosFps }: DicomState): number {
  const perSecond = film === 'quadros' ? quadrosFps : fps
  return Math.round(1000 / Math.max(MIN_FPS, Math.min(MAX_FPS, perSecond)))
}

async function readAhead(coming: DicomState, frames: Frames) {
  const instance = instanceOf(coming, 'a')
  if (instance?.supported) await readQuietly(frames, instance.filePath, quadroPedido(coming, 'a'))
}

/** What fails is asked for again when it is to be shown, and says why then. */
async function readQuietly(frames: Frames, path: string, index: number) {
  if (!frames.has(chaveQuadro(path, index))) await frames.fetch(path, index).catch(() => {})
}

const PREFETCH_DELAY_MS = 140
const PREFETCH_QUADROS = 3

/** Reads the neighbours of pane A's image once that has come to rest, one after the other, until it moves again. */
export function createPrefetch(store: StoreApi<DicomState>, frames: Frames) {
  let resting: string | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  const read = async (place: string) => {
    for (const [path, index] of neighbours(store.getState())) {
      if (resting !== place) return
      await readQuietly(frames, path, index)
    }
  }
  return (goesOn = true) => {
    const { film, a } = store.getState()
    const place = goesOn && !film && !a.frameLoading && a.shown ? a.shown.key : null
    if (place === resting) return
    resting = place
    clearTimeout(timer)
    if (place !== null) timer = setTimeout(read, PREFETCH_DELAY_MS, place)
  }
}

function neighbours(state: DicomState): [path: string, index: number][] {
  const { shown } = state.a
  if (!shown) return []
  const near: [string, number][] = []
  const total = shown.frame.frameCount
  for (let step = 1; total > 1 && step <= PREFETCH_QUADROS; step++) {
    for (const offset of [step, -step])
      near.push([shown.instance.filePath, (quadroPedido(state, 'a') + offset + 2 * total) % total])
  }
  for (const offset of [1, -1]) {
    const instance = shown.series.instances[shown.instanceIndex + offset]
    if (instance?.supported) near.push([instance.filePath, 0])
  }
  return near
}
