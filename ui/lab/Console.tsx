import { useLayoutEffect, useRef } from 'react'
import { type ConsoleLine, clearConsole, useJobs } from '../runs'
import { Button, Empty, Scroll, useI18n } from '../shell'
import { ConsolePainter, MAX_LINHAS_CONSOLE } from './consolePainter'
import { useLab } from './state'

/** Within this distance of the end, in pixels, the reader follows the newest line. */
const TOLERANCIA_FIM = 24
const LONGEST_WAIT_MS = 150
const SEM_LINHAS: ConsoleLine[] = []

export function Console() {
  const { t, tn } = useI18n()
  const jobId = useLab((state) => state.jobId)
  const following = useLab((state) => state.seguirConsole)
  const shown = useJobs(({ consoleLines }) =>
    Math.min(MAX_LINHAS_CONSOLE, (jobId && consoleLines[jobId]?.length) || 0),
  )
  const linhas = tn('laboratorio.console.linhas', shown)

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

/** Lines come by the thousand, so they go straight to the page, past React. */
function Log({ jobId }: { jobId: string }) {
  const { t } = useI18n()
  const region = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const element = region.current!
    const painter = new ConsolePainter(element)
    /** Where we left it. Only a reader scrolls up from there. */
    let top = 0
    const toEnd = () => {
      if (!useLab.getState().seguirConsole) return
      element.scrollTop = element.scrollHeight
      top = element.scrollTop
    }
    const scrolled = () => {
      const { scrollHeight, scrollTop, clientHeight } = element
      const atEnd = scrollHeight - scrollTop - clientHeight < TOLERANCIA_FIM
      if (atEnd) useLab.setState({ seguirConsole: true })
      else if (scrollTop < top) useLab.setState({ seguirConsole: false })
      // Blocks that came into sight were taller than assumed, which moved the end away.
      else toEnd()
      top = element.scrollTop
    }
    let waiting = 0
    const paint = () => {
      waiting = 0
      if (painter.paint(useJobs.getState().consoleLines[jobId] ?? SEM_LINHAS)) toEnd()
    }
    paint()
    element.addEventListener('scroll', scrolled)
    const unsubscribes = [
      useJobs.subscribe((state, before) => {
        // While a run floods the console, clicks and keys come first; nobody reads that fast anyway.
        if (state.consoleLines !== before.consoleLines)
          waiting ||= requestIdleCallback(paint, { timeout: LONGEST_WAIT_MS })
      }),
      () => cancelIdleCallback(waiting),
      () => element.removeEventListener('scroll', scrolled),
      useLab.subscribe(({ seguirConsole }, before) => {
        if (seguirConsole && !before.seguirConsole) toEnd()
      }),
    ]
    return () => {
      for (const unsubscribe of unsubscribes) unsubscribe()
    }
  }, [jobId])

  return <Scroll className="log" role="log" aria-label={t('laboratorio.aba.console')} ref={region} />
}
