import type { ItemDaPaleta } from '../../shared/palette'

/** The whole index of the command palette, in the current language. */
export function indice(): ItemDaPaleta[] {
  return []
}
