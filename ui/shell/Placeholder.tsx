import { useI18n } from './i18n'
import { Empty } from './kit'

/** What a screen shows that this build doesn't have. */
export function Placeholder() {
  const { t } = useI18n()
  return <Empty icon="🧩" title={t('estado.indisponivel')} />
}
