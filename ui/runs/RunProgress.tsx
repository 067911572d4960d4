import type { JobRecord } from '../../shared/jobs'
import { ProgressBar, useI18n } from '../shell'
import './runs.css'

/** How far a run has come that waits or goes on. */
export function RunProgress({ job: { state, progress, progressMessage } }: { job: JobRecord }) {
  const { t } = useI18n()
  const message =
    progressMessage ||
    t(state === 'pending' ? 'resultados.progresso.fila' : 'resultados.progresso.executando_script')
  return (
    <div className="run-progress">
      <span className="cut">{message}</span>
      <span className="dim">{progress}%</span>
      <ProgressBar value={progress} label={message} />
      <p className="faint small">{t('resultados.progresso.nota')}</p>
    </div>
  )
}
