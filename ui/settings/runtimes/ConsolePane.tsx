import { useMemo, useState } from 'react'
import { type ConsoleLine, ConsoleLog } from '../../runs'
import { useI18n } from '../../shell'

export interface ConsolePaneProps {
  lines: ConsoleLine[]
  /** In pixels. */
  height?: number
  /** Said while there are no lines. */
  empty: string
}

/** What an installation or a check prints, the newest line in sight. */
export function ConsolePane({ lines, height = 320, empty }: ConsolePaneProps) {
  const { t } = useI18n()
  const [following, setFollowing] = useState(true)
  const nothing = useMemo<ConsoleLine[]>(() => [{ kind: 'sys', text: empty }], [empty])
  return (
    <div className="console-pane" style={{ height }}>
      <ConsoleLog
        lines={lines.length > 0 ? lines : nothing}
        following={following}
        onFollow={setFollowing}
        label={t('laboratorio.aba.console')}
      />
    </div>
  )
}
