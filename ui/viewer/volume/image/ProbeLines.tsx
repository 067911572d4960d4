import { useI18n } from '../../../shell'
import { mmText, useProbe, valueText } from '../../planes/probe'

/** What lies under the pointer; in a single plane, no other place tells. */
export function ProbeLines() {
  const { t } = useI18n()
  const { voxel, mm, value } = useProbe()
  return (
    <section className="probe">
      <p>
        {t('nifti.cortes.voxel', { coord: voxel.join(', ') })}
        {mm && ` · ${mmText(mm)} mm`}
      </p>
      <p>
        {t('nifti.cortes.valor')} <b>{valueText(value)}</b>
      </p>
    </section>
  )
}
