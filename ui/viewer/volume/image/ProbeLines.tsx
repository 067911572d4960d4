import { useI18n } from '../../../shell'
import { mmText, useProbe, valueText } from '../../planes/probe'
import { useView } from '../../planes/view'

/** What lies under the pointer; in a single plane, no other place tells. */
export function ProbeLines() {
  const view = useView()
  const { t } = useI18n()
  const { voxel, mm, value } = useProbe()
  return (
    <section className="probe">
      <p>
        {t('nifti.cortes.voxel', { coord: voxel.join(', ') })}
        {mm && ` · ${mmText(view, mm)} mm`}
      </p>
      <p>
        {t('nifti.cortes.valor')} <b>{valueText(value)}</b>
      </p>
    </section>
  )
}
