import type { TextKey } from '../../../shared/i18n'
import type { NiftiStats } from '../../../shared/imaging'
import { type Translate, windowToRange } from '../../shell'

export interface WindowPreset {
  label: string
  low: number
  high: number
}

/** Air is about -1000 in CT; no other kind of volume goes this low. */
const CT_MINIMUM = -300

const CT_WINDOWS: [label: TextKey, center: number, width: number][] = [
  ['nifti.preset.tc_encefalo', 40, 80],
  ['nifti.preset.tc_avc', 35, 30],
  ['nifti.preset.tc_subdural', 75, 215],
  ['nifti.preset.tc_osso', 500, 2000],
  ['nifti.preset.tc_partes_moles', 50, 400],
]

/** The usual display windows: of tissues for a CT volume, from zero up for any other. */
export function presetsFor(
  { stats: { min, max, p98 } }: { stats: Pick<NiftiStats, 'min' | 'max' | 'p98'> },
  t: Translate,
): WindowPreset[] {
  if (min <= CT_MINIMUM) {
    return CT_WINDOWS.map(([label, center, width]) => ({ label: t(label), ...windowToRange(center, width) }))
  }
  return [
    { label: t('nifti.preset.pet_maximo'), low: 0, high: max },
    { label: t('nifti.preset.pet_p98'), low: 0, high: p98 },
    { label: t('nifti.preset.pet_50'), low: 0, high: max / 2 },
    { label: t('nifti.preset.pet_25'), low: 0, high: max / 4 },
  ]
}
