import type { JobRecord } from '../../shared/jobs'
import { Tag, useI18n } from '../shell'

/** Marks a run whose result isn't what its card would give. */
export function CodeEdited({ job: { codeEdited } }: { job: JobRecord }) {
  const { t } = useI18n()
  if (!codeEdited) return null
  return (
    <Tag variant="warn" title={t('resultados.codigo_editado.dica')}>
      {t('resultados.codigo_editado')}
    </Tag>
  )
}
