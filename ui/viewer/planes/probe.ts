import type { Triple } from '../../../shared/imaging'
import { copyText, number, t, tellFailure, useStore } from '../../shell'
import { decimalsInMm, sample, valueAt, voxelOfPixel, voxelToMm } from '../kit'
import { useView, useViewState, type VolumeState, type VolumeView } from './view'

export interface Probe {
  voxel: Triple
  /** Null where the file doesn't say where it lies. */
  mm: Triple | null
  /** Null where the volume holds no number. */
  value: number | null
}

/** The voxel under the pointer or, while that is elsewhere, under the cross-hair. */
function probeOf({ volume }: VolumeView, { hover, position, frame }: Probed): Probe {
  const voxel = hover ? voxelOfPixel(hover.plane, volume.dims, position, hover.column, hover.row) : position
  return {
    voxel,
    mm: voxelToMm(volume.header.affine, ...voxel),
    value: valueAt(frame.data, ...volume.dims, ...voxel),
  }
}

type Probed = Pick<VolumeState, 'hover' | 'position' | 'frame'>

export function useProbe(): Probe {
  const hover = useViewState((state) => state.hover)
  const position = useViewState((state) => state.position)
  const frame = useViewState((state) => state.frame)
  return probeOf(useView(), { hover, position, frame })
}

/** "−27,00, −47,00, 17,00"; with more decimals where voxels are smaller than these tell. */
export function mmText({ volume }: VolumeView, mm: Triple | null): string {
  const decimals = decimalsInMm(volume.header.pixDims)
  return mm ? mm.map((at) => number(at, decimals)).join(', ') : t('nifti.info.afim_indisponivel')
}

export function valueText(value: number | null): string {
  return value === null ? t('nifti.info.fora_volume') : sample(value)
}

/** The probe's place and value, with points in its numbers, for other programs. */
export function copyPosition(view: VolumeView) {
  const { voxel, mm, value } = probeOf(view, view.getState())
  const decimals = decimalsInMm(view.volume.header.pixDims)
  const text = t('nifti.copia.posicao', {
    voxel: voxel.join(', '),
    mm: mm ? t('nifti.copia.mm', { mm: mm.map((at) => at.toFixed(decimals)).join(', ') }) : '',
    valor: value ?? t('nifti.copia.sem_valor'),
  })
  return copiarTexto(text, t('nifti.copia.posicao_ok'))
}

export async function copiarTexto(text: string, title: string) {
  const copied = await copyText(text)
  if (copied.ok) useStore.getState().toast({ kind: 'success', title })
  else tellFailure('nifti.copia.falhou', copied.error)
}
