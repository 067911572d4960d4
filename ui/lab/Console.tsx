/*
 * Shows the console output of the run whose id is in the lab store, with a toolbar to clear it and
 * to go back to following its end. The toolbar takes a line count from the jobs store, while `Log`
 * subscribes to the lines themselves. Whether the view follows new lines is shared state: the
 * button sets it, and the log reports changes to it.
 */
import {
  type ConsoleLine,
  ConsoleLog,
  clearConsole,
  InPortuguese,
  MAX_LINHAS_CONSOLE,
  useJobs,
} from '../runs'
import { Button, Empty, useI18n } from '../shell'
import { useFollowedJob } from './run'
import { useLab } from './state'

/**
 * One shared array, because a new `[]` from the selector would look like a changed value at each
 * read of the store.
 */
const NO_LINES: ConsoleLine[] = []

export function Console() {
  const { t, tn } = useI18n()
  const jobId = useLab((state) => state.jobId)
  const following = useLab((state) => state.seguirConsole)
  const failed = useFollowedJob()?.state === 'failed'
  // The selector returns a number, capped at the maximum. Once a run reaches the cap, further
  // lines leave it the same and cause no redraw from here. Without a run, or without lines, it is
  // 0.
  const shown = useJobs(({ consoleLines }) =>
    Math.min(MAX_LINHAS_CONSOLE, (jobId && consoleLines[jobId]?.length) || 0),
  )
  const linhas = tn('laboratorio.console.linhas', shown)

  // `Log` is keyed by the job id, so another run mounts a new log instead of taking over the state
  // of the last one.
  return (
    <>
      <div className="toolbar">
        {!jobId
          ? t('laboratorio.console.sem_execucao')
          : following
            ? linhas
            : t('laboratorio.console.linhas_pausada', { linhas })}
        <span className="spacer" />
        {!following && (
          <Button
            size="sm"
            title={t('laboratorio.console.ir_fim.dica')}
            onClick={() => useLab.setState({ seguirConsole: true })}
          >
            {t('laboratorio.console.ir_fim')}
          </Button>
        )}
        <Button
          size="sm"
          variant="subtle"
          disabled={shown === 0}
          title={t('laboratorio.console.limpar.dica')}
          onClick={() => jobId && clearConsole(jobId)}
        >
          {t('laboratorio.console.limpar')}
        </Button>
      </div>
      {failed && (
        <div className="in-portuguese">
          <InPortuguese />
        </div>
      )}
      {jobId && shown > 0 ? (
        <Log key={jobId} jobId={jobId} />
      ) : (
        <Empty icon="🖥" title={t('laboratorio.console.vazio.titulo')}>
          {t('laboratorio.console.vazio.texto')}
        </Empty>
      )}
    </>
  )
}

/** Apart from the toolbar, which a flood of lines need not draw again. */
function Log({ jobId }: { jobId: string }) {
  const { t } = useI18n()
  const lines = useJobs(({ consoleLines }) => consoleLines[jobId] ?? NO_LINES)
  const following = useLab((state) => state.seguirConsole)
  return (
    <ConsoleLog
      lines={lines}
      following={following}
      onFollow={(seguirConsole) => useLab.setState({ seguirConsole })}
      label={t('laboratorio.aba.console')}
    />
  )
}
