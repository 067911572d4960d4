import { useCallback, useEffect, useState } from 'react'
import type { RasterPicture } from '../../../shared/imaging'
import { api, errorMessage, unwrap } from '../../shell'
import { type Decoded, decodePicture } from './decode'

export type Reading =
  | { state: 'reading' }
  | { state: 'failed'; reason: string }
  /** `decoded` is null while the picture is decoded, and while its panel is hidden. */
  | { state: 'read'; raster: RasterPicture; decoded: Decoded | null }
  | { state: 'undecodable'; reason: string }

/** A picture on disk. While nobody sees it, its pixels take no memory. */
export function usePicture(path: string, displayed: boolean): [reading: Reading, again: () => void] {
  const [reading, setReading] = useState<Reading>({ state: 'reading' })
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads again
  useEffect(() => {
    if (!displayed) return
    let wanted = true
    const keep = (next: Reading) => wanted && setReading(next)
    const read = async () => {
      const raster = unwrap(await api.img.raster(path))
      if (!wanted) return
      keep({ state: 'read', raster, decoded: null })
      await decodePicture(raster).then(
        (decoded) => keep({ state: 'read', raster, decoded }),
        (error) => keep({ state: 'undecodable', reason: errorMessage(error) }),
      )
    }
    read().catch((error) => keep({ state: 'failed', reason: errorMessage(error) }))
    return () => {
      wanted = false
      setReading((last) =>
        last.state === 'read'
          ? { state: 'read', raster: { ...last.raster, dataUrl: '' }, decoded: null }
          : { state: 'reading' },
      )
    }
  }, [path, displayed, attempt])
  return [reading, useCallback(() => setAttempt((count) => count + 1), [])]
}
