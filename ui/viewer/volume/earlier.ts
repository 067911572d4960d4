import type { Triple } from '../../../shared/imaging'
import { t, useStore as useShell } from '../../shell'
import { isPlaced } from '../planes/grids'
import { readVolume } from '../planes/read'
import type { VolumeView } from '../planes/view'
import { ask } from '../segmentation/state'

const OTHER = {
  titulo: 'nifti.conversao_anterior.titulo',
  texto: 'nifti.conversao_anterior.texto',
  confirmar: 'nifti.conversao_anterior.confirmar',
} as const

/**
 * How work done on an earlier conversion of the file lies on this one: images that don't say where they lie in the body
 * once had their last row on top. Null when nobody can tell and the person would rather leave it.
 */
export async function rowsSince(view: VolumeView, doneOn: string): Promise<'same' | 'reversed' | null> {
  const { volume } = view
  if (isPlaced(volume) || doneOn === volume.filePath || !isConversion(doneOn)) return 'same'
  // It may have left the cache.
  const earlier = await readVolume(doneOn).catch(() => null)
  if (earlier && isAlike(earlier.data, volume.data)) return 'same'
  if (earlier && isAlike(reverseRows(earlier.data, earlier.dims), volume.data)) {
    useShell.getState().toast({ kind: 'info', title: t('nifti.conversao_anterior.virado') })
    return 'reversed'
  }
  return (await ask(view, OTHER)) ? 'same' : null
}

/** The back end keeps each in a folder of its own. */
export function isConversion(path: string): boolean {
  return /[\\/]convertidos[\\/][0-9a-f]{32}[\\/]/.test(path)
}

function isAlike(a: Float32Array, b: Float32Array): boolean {
  return a.length === b.length && a.every((value, i) => Object.is(value, b[i]) || value === b[i])
}

/** In place. */
export function reverseRows<T extends Float32Array | Uint8Array>(voxels: T, [nx, ny, nz]: Triple): T {
  for (let z = 0; z < nz; z++) {
    for (let first = ny * z, last = first + ny - 1; first < last; first++, last--) {
      const row = voxels.slice(nx * first, nx * (first + 1))
      voxels.copyWithin(nx * first, nx * last, nx * (last + 1))
      voxels.set(row, nx * last)
    }
  }
  return voxels
}
