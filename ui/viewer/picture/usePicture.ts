import { useEffect, useState } from 'react'
import type { RasterPicture } from '../../../shared/imaging'
import { api, unwrap, useReading } from '../../shell'
import { type Decoded, decodePicture } from './decode'

type Shown =
  | { state: 'reading' }
  | { state: 'failed'; reason: string }
  /** `decoded` is null while the picture is decoded, and while its panel is hidden. */
  | { state: 'read'; raster: RasterPicture; decoded: Decoded | null }
  | { state: 'undecodable'; reason: string }

const readRaster = async (path: string) => unwrap(await api.img.raster(path))

/** A picture on disk. While nobody sees it, its pixels take no memory. */
export function usePicture(path: string, displayed: boolean): [shown: Shown, again: () => void] {
  const [file, again] = useReading(displayed ? path : null, readRaster)
  const raster = file.state === 'read' ? file.data : null
  const [pixels] = useReading(raster && path, () => decodePicture(raster!))

  /** What is known of the picture without its pixels: it stays open by this. */
  const [known, setKnown] = useState<RasterPicture | null>(null)
  const hasFailed = file.state === 'failed' || pixels.state === 'failed'
  useEffect(() => {
    if (hasFailed) setKnown(null)
    else if (raster) setKnown({ ...raster, dataUrl: '' })
  }, [hasFailed, raster])

  if (file.state === 'failed') return [file, again]
  if (pixels.state === 'failed') return [{ state: 'undecodable', reason: pixels.reason }, again]
  const open = raster ?? known
  const decoded = pixels.state === 'read' ? pixels.data : null
  return [open ? { state: 'read', raster: open, decoded } : { state: 'reading' }, again]
}
