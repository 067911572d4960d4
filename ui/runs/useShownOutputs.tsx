import { type ReactNode, useMemo, useState } from 'react'
import type { Artifact } from '../../shared/jobs'
import { Button, number, useI18n } from '../shell'
import { firstOfEachType } from './outputs'

/** A run may leave tens of thousands of files: drawn at once, they would block the page for minutes. */
const STEP = 200

/** The outputs to draw, and the button that brings more of them when there are. */
export function useShownOutputs(artifacts: Artifact[]): [shown: Artifact[], more: ReactNode] {
  const { t } = useI18n()
  const [limit, setLimit] = useState(STEP)
  const shown = useMemo(() => firstOfEachType(artifacts, limit), [artifacts, limit])
  const hidden = artifacts.length - shown.length
  const more = hidden > 0 && (
    <Button variant="subtle" onClick={() => setLimit(limit + STEP)}>
      {t('resultados.artefatos.mais', { n: number(hidden) })}
    </Button>
  )
  return [shown, more]
}
