import { t } from '../../shell'
import type { ViewportState } from './viewport'

/** "250% · 90°": how the picture lies in its view, in a few words. */
export function descreverViewport({ zoom, rotation, flipH, flipV }: ViewportState): string {
  const parts = [`${Math.round(zoom * 100)}%`]
  if (rotation !== 0) parts.push(`${rotation}°`)
  if (flipH) parts.push(t('viewport.espelhado_h'))
  if (flipV) parts.push(t('viewport.espelhado_v'))
  return parts.join(' · ')
}
