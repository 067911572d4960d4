import { useI18n } from '../i18n'

export function Spinner({ large = false }: { large?: boolean }) {
  return <span className={large ? 'spinner large' : 'spinner'} />
}

export function Loading({ text }: { text?: string }) {
  const { t } = useI18n()
  return (
    <div className="loading" role="status">
      <Spinner /> {text ?? t('estado.carregando')}
    </div>
  )
}

export interface ProgressBarProps {
  /** Percent; held between 0 and 100. null while nobody knows how much there is. */
  value: number | null
  thin?: boolean
  /** What is progressing, for screen readers. */
  label?: string
}

export function ProgressBar({ value, thin = false, label }: ProgressBarProps) {
  const { t } = useI18n()
  const percent = Math.min(100, Math.max(0, value || 0))
  return (
    <div
      className={thin ? 'progress thin' : 'progress'}
      role="progressbar"
      aria-label={label ?? t('estado.progresso')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value === null ? undefined : Math.round(percent)}
    >
      <i style={{ width: `${percent}%` }} />
    </div>
  )
}
