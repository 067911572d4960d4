import { useEffect, useState } from 'react'
import { duration, Icon, ProgressBar, useI18n } from '../../shell'
import { extensaoDe } from '../document'

const TICK_MS = 400

interface ConvertingProps {
  path: string
  /** R has finished, and what it wrote is being read. */
  done: boolean
  displayed: boolean
}

/** While an R reader turns the recording into something that we can page through. */
export function Converting({ path, done, displayed }: ConvertingProps) {
  const { t } = useI18n()
  const [began] = useState(Date.now)
  const [now, setNow] = useState(began)
  useEffect(() => {
    if (!displayed) return
    const timer = setInterval(() => setNow(Date.now()), TICK_MS)
    return () => clearInterval(timer)
  }, [displayed])
  const progress = done ? 96 : expectedProgress((now - began) / TICK_MS)
  const extension = `.${extensaoDe(path)}`
  return (
    <div className="signal-opening">
      <div className="section-head">
        <Icon>🧬</Icon>
        <h2>{t('sinal.conversao.titulo')}</h2>
      </div>
      <p>
        {t('sinal.conversao.explicacao_antes')} <span className="mono">{extension}</span>{' '}
        {t('sinal.conversao.explicacao_depois')}
      </p>
      <ProgressBar value={progress} label={t('sinal.conversao.titulo')} />
      <p className="line dim">
        <span>
          {t('sinal.conversao.progresso', { tempo: duration(1000 * Math.ceil((now - began + 1) / 1000)) })}
        </span>
        <span className="spacer" />
        {Math.round(progress)}%
      </p>
      <p className="faint">{t('sinal.conversao.nota')}</p>
    </div>
  )
}

/** R doesn't say how far it is: ever slower towards 92 %, so that the bar never stands still nor promises the end. */
function expectedProgress(ticks: number): number {
  let progress = 4
  for (let tick = 1; tick <= ticks && progress < 92; tick++)
    progress = Math.min(92, progress + Math.max(0.5, (92 - progress) / 20))
  return progress
}
