/*
 * Starts a check of the library's cards through the back end and draws whatever stage that check
 * has reached. The stage comes from the shared job store: while the job is in progress its
 * progress and console are shown, and once it has ended its id sets off the search for a report.
 * That search leads either to the figures, failures, skipped cards and versions of the report, or
 * to an explanation of why there is none. The component itself keeps only whether a start is under
 * way, so the check goes on independently of this section being mounted.
 */
import type { JobRecord } from '../../../shared/jobs'
import { COMPAT_SCRIPT_ID, type CompatibilityReport } from '../../../shared/runtimes'
import { type ConsoleLine, isInProgress, useJobs, useWatched } from '../../runs'
import {
  Alert,
  api,
  Button,
  dateTime,
  duration,
  navigate,
  number,
  openLab,
  ProgressBar,
  ROUTES,
  Section,
  Tag,
  tellFailure,
  tituloDoScript,
  useI18n,
  useOneAtATime,
  useReading,
} from '../../shell'
import { ConsolePane } from './ConsolePane'
import { findReport } from './compatibilityReport'
import { Figure } from './Figure'
import { ecosystemLabel } from './inventory'

/**
 * One shared array, so that a store selector falling back on it returns the same reference each
 * time. A literal [] in the selector would look like a changed value at every comparison and cause
 * needless renders, or an endless loop of them.
 */
const NO_LINES: ConsoleLine[] = []

/**
 * Runs every card of the library on this machine, and says which of them work. The newest check is shown, also when
 * the person has been elsewhere meanwhile.
 * @param blocked An installation is under way.
 */
export function CompatibilitySection({ blocked }: { blocked: boolean }) {
  const { t, tn } = useI18n()
  // Takes the first match, so the store has to list newer jobs before older ones for the newest
  // check to be the one shown.
  const job = useJobs(({ jobs }) => jobs.find(({ scriptId }) => scriptId === COMPAT_SCRIPT_ID))
  // Covers only the call that asks for the check; from then on `running` keeps the button busy.
  const [starting, start] = useOneAtATime()
  const running = job !== undefined && isInProgress(job)
  // The id is handed over only when the job has ended, so no report is sought while cards are
  // still running. The console lines are read once through getState, without a subscription, as
  // they are needed only at that moment. `job!` holds because a non-null id implies a job.
  const [reading] = useReading(job && !running ? job.id : null, (id) =>
    findReport(job!, useJobs.getState().consoleLines[id] ?? NO_LINES),
  )
  // Stays null until the search has finished, which is not the same as having finished without a
  // report; the render below tells the two apart by `reading.state`.
  const found = reading.state === 'read' ? reading.data : null
  // Where no card has failed, the check itself did: it ended before its end, and its report tells of nothing.
  const report = found && (job?.state !== 'failed' || found.failed.length > 0) ? found : null
  // A hook can't stand behind a condition, so it is called on every render, with undefined where
  // there has been no check.
  useWatched(job?.id)

  // A refusal arrives as an answer with `ok` false and is told to the person. Nothing is kept of a
  // successful answer, since the section takes its job from the store.
  const check = () =>
    start(async () => {
      const answer = await api.packages.checkCompatibility()
      if (!answer.ok) tellFailure('config.compat.iniciar_erro', answer.error)
    })

  // NoReport waits for `reading.state` to be 'read', or its warning would flash between the end of
  // the job and the arrival of the report. With no job at all neither report nor warning appears,
  // only the description and the button.
  return (
    <Section
      icon="🩺"
      title={t('config.compat.titulo')}
      aside={
        <>
          {report && (
            <Tag variant={report.failed.length > 0 ? 'err' : 'ok'}>
              {report.failed.length > 0
                ? tn('config.compat.tag_falhas', report.failed.length)
                : t('config.compat.tag_aprovado')}
            </Tag>
          )}
          <span className="spacer" />
          {report && (
            <span className="small faint">
              {t('config.compat.verificado_em', {
                quando: dateTime(report.finishedAt),
                duracao: duration(report.durationMs),
              })}
            </span>
          )}
          {running && (
            <Button
              size="sm"
              variant="danger"
              title={t('config.compat.acao.interromper_dica')}
              onClick={() => api.jobs.cancel(job.id)}
            >
              {t('config.acao.interromper')}
            </Button>
          )}
          <Button
            size="sm"
            loading={starting || running}
            disabled={blocked}
            title={blocked ? t('config.compat.acao.bloqueada_dica') : undefined}
            onClick={check}
          >
            {t('config.compat.acao.verificar')}
          </Button>
        </>
      }
    >
      <p className="dim">
        {t('config.compat.descricao_antes')} <strong>{t('config.compat.descricao_destaque')}</strong>{' '}
        {t('config.compat.descricao_depois')}
      </p>
      {running && <Progress job={job} />}
      {report && <Report report={report} />}
      {job && reading.state === 'read' && !report && <NoReport job={job} />}
      <p className="small faint">{t('config.compat.nota_texto')}</p>
    </Section>
  )
}

/**
 * Mounted only while the job is in progress, so its subscription to the console lines ends with
 * the check.
 */
function Progress({ job: { id, progress, progressMessage } }: { job: JobRecord }) {
  const { t } = useI18n()
  const lines = useJobs(({ consoleLines }) => consoleLines[id] ?? NO_LINES)
  // The job's own message comes first; a missing or blank one gives way to the percentage.
  // Progress counts from 0 to 100, not to 1: 41.6 is rounded to 42 and shown as 42%.
  const message =
    progressMessage || t('config.compat.progresso', { porcentagem: `${number(Math.round(progress))}%` })
  return (
    <>
      <div>
        <ProgressBar value={progress} label={message} />
        <p className="small dim">{message}</p>
      </div>
      <ConsolePane lines={lines} height={200} empty={t('config.compat.console_vazio')} />
    </>
  )
}

/**
 * Covers three endings: a failed job gives its own error, or a general text where it has none; a
 * canceled one says that it was interrupted; any other ended without a report that could be found.
 * A failed job whose report lists no failed card comes here too, because the section discards such
 * a report.
 */
function NoReport({ job: { id, state, error } }: { job: JobRecord }) {
  const { t } = useI18n()
  return (
    <Alert
      kind="warning"
      title={t('config.compat.sem_relatorio_titulo')}
      action={
        <Button size="sm" onClick={() => navigate(ROUTES.results, { job: id })}>
          {t('config.compat.abrir_resultados')}
        </Button>
      }
    >
      {state === 'failed'
        ? error || t('config.compat.aviso.erro')
        : t(state === 'canceled' ? 'config.compat.aviso.interrompida' : 'config.compat.aviso.sem_relatorio')}
    </Alert>
  )
}

/**
 * Success depends on `failed` alone. With no failures and 3 skipped cards the green message still
 * appears, and the 3 are listed below it with their reasons.
 */
function Report({ report: { total, passed, failed, skipped, versions } }: { report: CompatibilityReport }) {
  const { t, tn } = useI18n()
  return (
    <>
      <div className="summary">
        <Figure value={total} label={t('config.compat.metrica.executados')} />
        <Figure value={passed} label={t('config.compat.metrica.aprovados')} />
        <Figure value={failed.length} label={t('config.compat.metrica.falharam')} kind="err" />
      </div>
      {failed.length > 0 ? (
        <Failures failed={failed} />
      ) : (
        <Alert kind="success" title={t('config.compat.tudo_ok_titulo')}>
          {t('config.compat.tudo_ok_texto')}
        </Alert>
      )}
      {skipped.length > 0 && (
        <div>
          <h3>{tn('config.compat.nao_avaliados', skipped.length)}</h3>
          <ul className="small dim">
            {skipped.map(({ scriptId, reason }) => (
              <li key={scriptId}>
                <span className="mono">{scriptId}</span> — {reason || t('config.compat.motivo_nao_informado')}
              </li>
            ))}
          </ul>
        </div>
      )}
      {versions.length > 0 && (
        <p
          className="small faint"
          title={versions
            .map(({ ecosystem, name, version }) => `${ecosystemLabel(ecosystem)}: ${name} ${version}`)
            .join('\n')}
        >
          {t('config.compat.versoes_observadas')}{' '}
          {versions.map(({ name, version }) => `${name} ${version}`).join(' · ')}
        </p>
      )}
    </>
  )
}

function Failures({ failed }: Pick<CompatibilityReport, 'failed'>) {
  const { t } = useI18n()
  return (
    <div className="table with-actions failures">
      <table>
        <thead>
          <tr>
            <th>{t('config.coluna.script')}</th>
            <th>{t('config.coluna.erro')}</th>
            <th>{t('config.coluna.acao')}</th>
          </tr>
        </thead>
        <tbody>
          {failed.map((card) => (
            <Failure key={card.scriptId} {...card} />
          ))}
        </tbody>
      </table>
    </div>
  )
}

/**
 * Builds the object that tituloDoScript takes from the fields of the failed card, so the row is
 * titled by the same helper as elsewhere. The id stays visible below the title, and it is also
 * what the lab is opened with.
 */
function Failure({ scriptId, title, error }: CompatibilityReport['failed'][number]) {
  const { t } = useI18n()
  const script = tituloDoScript(t, { id: scriptId, title, summary: '' })
  return (
    <tr>
      <td>
        <div>{script}</div>
        <div className="mono faint">{scriptId}</div>
      </td>
      <td className="rest mono" title={error}>
        {error || t('config.compat.erro_nao_informado')}
      </td>
      <td>
        <Button
          size="sm"
          variant="ghost"
          title={t('config.compat.abrir_lab_dica', { script })}
          onClick={() => openLab({ card: scriptId })}
        >
          {t('config.compat.abrir_lab')}
        </Button>
      </td>
    </tr>
  )
}
