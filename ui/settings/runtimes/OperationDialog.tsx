/*
 * Follows the jobs of one operation in a modal dialog, from before the first has started until all
 * have ended. The caller supplies the ids in `runs`; states, errors and console lines come from
 * the shared job store under those ids. Everything else derives from `ended`: the spinner, the
 * stop button, the call of `onEnd`, and whether closing clears the consoles.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { JobRecord } from '../../../shared/jobs'
import { type ConsoleLine, clearConsole, ESTADO_JOB, isInProgress, useJobs, useWatched } from '../../runs'
import { Alert, api, Button, Modal, Spinner, Tag, useI18n } from '../../shell'
import { ConsolePane } from './ConsolePane'

/**
 * In pixels, shared among the consoles: one run gets 340, two get 170 each.
 */
const HEIGHT = 340
const NO_LINES: ConsoleLine[] = []

/** One of the runs that an operation consists of. */
export interface OperationRun {
  id: string
  /** Tells it from the others, where there are several. */
  name?: string
}

export interface OperationDialogProps {
  title: string
  description: string
  /** What stopping leaves behind. */
  stopHint: string
  /** In the order in which they were started; none while the first is being started. */
  runs: OperationRun[]
  /** Why nothing was started. */
  refusal?: string | null
  /** Called once, when every run has ended. */
  onEnd: (jobs: JobRecord[]) => void
  onClose: () => void
}

/** Follows an installation. Closing the dialog doesn't stop it. */
export function OperationDialog({
  title,
  description,
  stopHint,
  runs,
  refusal,
  onEnd,
  onClose,
}: OperationDialogProps) {
  const { t } = useI18n()
  // The selector builds a new array each time, so useShallow compares it item by item and renders
  // only when one of these jobs has changed. The result keeps the order of `runs`, with undefined
  // for a job the store doesn't have yet; the lookups by index below rely on that.
  const jobs = useJobs(useShallow((state) => runs.map(({ id }) => state.jobs.find((job) => job.id === id))))
  const known = jobs.filter((job) => job !== undefined)
  // Each condition guards a case. With no runs, 0 known of 0 would pass for an end before anything
  // began; with 2 runs and 1 known job, the other may still be about to appear.
  const ended = runs.length > 0 && known.length === runs.length && !known.some(isInProgress)
  const [stopping, setStopping] = useState(false)
  const several = runs.length > 1

  // An effect event sees the latest `known` and `onEnd` without being a dependency. Were `onEnd` a
  // dependency, a caller passing a new function at each render would be told of the same end again
  // and again.
  const tellEnd = useEffectEvent(() => onEnd(known))
  useEffect(() => {
    if (ended) tellEnd()
  }, [ended])

  function stop() {
    setStopping(true)
    runs.forEach(({ id }, i) => {
      const job = jobs[i]
      // A job that the store doesn't know yet is taken to be running, so it is canceled as well;
      // those that have ended are left alone.
      if (!job || isInProgress(job)) api.jobs.cancel(id)
    })
  }

  function close() {
    // The lines of runs still under way are kept, since closing leaves those runs going.
    if (ended) for (const { id } of runs) clearConsole(id)
    onClose()
  }

  return (
    <Modal
      open
      width="wide"
      title={
        <span className="operation-title">
          {!ended && !refusal && <Spinner />}
          {title}
          {runs.map(({ id, name }, i) => {
            // A run without a job in the store is shown as pending.
            const { label, variant } = ESTADO_JOB[jobs[i]?.state ?? 'pending']
            return (
              <Tag key={id} variant={variant}>
                {several && `${name}: `}
                {t(label)}
              </Tag>
            )
          })}
        </span>
      }
      onClose={close}
      footer={
        <>
          {runs.length > 0 && !ended && (
            <Button variant="ghost" loading={stopping} title={stopHint} onClick={stop}>
              {t('config.acao.interromper')}
            </Button>
          )}
          <Button variant={ended ? 'primary' : 'ghost'} onClick={close}>
            {t('acao.fechar')}
          </Button>
        </>
      }
    >
      <div className="operation">
        <p className="dim">{description}</p>
        {refusal && <Alert kind="error">{refusal}</Alert>}
        {jobs.map(
          (job) =>
            job?.state === 'failed' && (
              <Alert key={job.id} kind="error">
                <div className="run-error">{job.error}</div>
              </Alert>
            ),
        )}
        {runs.length === 0 && !refusal && (
          <ConsolePane lines={NO_LINES} height={HEIGHT} empty={t('config.console.aguardando_instalador')} />
        )}
        {runs.map(({ id, name }) => (
          <div key={id}>
            {several && <p className="small faint">{name}</p>}
            <RunConsole id={id} height={HEIGHT / runs.length} />
          </div>
        ))}
      </div>
    </Modal>
  )
}

/**
 * A component of its own because hooks can't be called in a loop: each run needs its own watch and
 * its own subscription to its lines.
 */
function RunConsole({ id, height }: { id: string; height: number }) {
  const { t } = useI18n()
  const lines = useJobs(({ consoleLines }) => consoleLines[id] ?? NO_LINES)
  useWatched(id)
  return <ConsolePane lines={lines} height={height} empty={t('config.console.aguardando_instalador')} />
}

/** How several runs ended, taken together. */
export function endingOf(jobs: JobRecord[]): 'succeeded' | 'failed' | 'canceled' {
  // One failure outweighs everything, and a cancellation outweighs success: succeeded, canceled
  // and failed together give 'failed'. Any other state, or an empty list, counts as 'succeeded',
  // so pass only jobs that have ended.
  const states = jobs.map(({ state }) => state)
  return states.includes('failed') ? 'failed' : states.includes('canceled') ? 'canceled' : 'succeeded'
}
