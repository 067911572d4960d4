import { number, t, tn } from '../../shell'
import { PROJ_LABEL, type Projection, type SlabRange } from './extract'
import type { ViewportState } from './viewport'

/** "250% · 90°": how the picture lies in its view, in a few words. */
export function descreverViewport({ zoom, rotation, flipH, flipV }: ViewportState): string {
  const parts = [`${Math.round(zoom * 100)}%`]
  if (rotation !== 0) parts.push(`${rotation}°`)
  if (flipH) parts.push(t('viewport.espelhado_h'))
  if (flipV) parts.push(t('viewport.espelhado_v'))
  return parts.join(' · ')
}

/** "Máxima intensidade · 7 cortes · 21,0 mm"; null for a single slice. */
export function rotuloProjecao(mode: Projection, { from, to }: SlabRange, sliceMm: number): string | null {
  if (mode === 'fatia') return null
  const slices = to - from + 1
  return `${t(PROJ_LABEL[mode])} · ${tn('nifti.projecao.cortes', slices)} · ${number(slices * sliceMm, 1)} mm`
}
