import type { DicomFrame } from '../../../shared/imaging'
import { api, unwrap } from '../../shell'
import { chaveQuadro } from './state'

const CACHE_LIMIT = 48
/** A mammogram takes 54 MB. */
const CACHE_BYTES = 384 * 1024 ** 2

export interface Frames {
  /** Without asking the back end. */
  get(key: string): DicomFrame | undefined
  has(key: string): boolean
  /** Callers of one moment share one request. What failed is asked for again. */
  fetch(path: string, index: number): Promise<DicomFrame>
  /** Keeps nothing but what is on display, until it is told that there is a use for more. */
  keepOnlyDisplayed(only: boolean): void
}

/** The decoded frames used last; those on display always stay. */
export function createFrames(isDisplayed: (key: string) => boolean): Frames {
  const cache = new Map<string, DicomFrame>()
  const inFlight = new Map<string, Promise<DicomFrame>>()
  let limit = CACHE_LIMIT

  const evict = () => {
    let bytes = 0
    for (const { data } of cache.values()) bytes += data.byteLength
    for (const [key, { data }] of cache) {
      if (cache.size <= limit && bytes <= CACHE_BYTES) return
      if (isDisplayed(key)) continue
      cache.delete(key)
      bytes -= data.byteLength
    }
  }
  const put = (key: string, frame: DicomFrame) => {
    cache.delete(key)
    cache.set(key, frame)
  }

  return {
    get(key) {
      const frame = cache.get(key)
      if (frame) put(key, frame)
      return frame
    },
    has: (key) => cache.has(key),
    async fetch(path, index) {
      const key = chaveQuadro(path, index)
      const known = this.get(key) ?? inFlight.get(key)
      if (known) return known
      const request = api.img.dicomFrame(path, index).then(unwrap)
      inFlight.set(key, request)
      try {
        const frame = await request
        put(key, frame)
        evict()
        return frame
      } finally {
        inFlight.delete(key)
      }
    },
    keepOnlyDisplayed(only) {
      limit = only ? 0 : CACHE_LIMIT
      evict()
    },
  }
}
