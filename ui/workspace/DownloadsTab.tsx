/*
 * Lists the downloads from the shared store under a toolbar that can stop the running ones or
 * clear the others. Each task goes to a memoized row, which works out what it shows and which
 * buttons it offers from the task's state. Nothing here changes a task directly: the buttons call
 * the download functions, and the new state comes back through the store. Before a button is
 * disabled or vanishes, its handler moves the focus to an element that stays.
 */
import { memo } from 'react'
import type { DownloadTask } from '../../shared/openneuro'
import {
  cancelDownload,
  clearDownloads,
  isRunning,
  percentOf,
  reasonOf,
  replacedText,
  StopDownloads,
  useDownloads,
} from '../downloads'
import {
  Alert,
  Button,
  baseName,
  dateTime,
  Empty,
  fileSize,
  Icon,
  kindIcon,
  number,
  ProgressBar,
  relativeTime,
  shortPath,
  useI18n,
  useMinute,
} from '../shell'
import { openDownload, showInFolder } from './actions'

/**
 * Holds the classes put after "tag" for each task state, so an 'error' task gets "tag err". Queued
 * and downloading look alike, and only the translated text tells them apart. The object is indexed
 * by the state without a fallback, so a new state needs an entry here as well as its text.
 */
const TAG_OF = {
  queued: 'mod exact',
  downloading: 'mod exact',
  done: 'ok',
  error: 'err',
  canceled: 'warn',
} as const

/** Every download of public datasets, whatever project is selected. */
export function DownloadsTab() {
  const { t, tn } = useI18n()
  // Both tests for running tasks in the toolbar start from this list. On an empty list "every" is
  // true, so the clear button is disabled when there is nothing at all as well as when all tasks
  // still run.
  const downloads = useDownloads((state) => state.downloads)
  return (
    <>
      <div className="toolbar">
        <span className="dim small" role="status" tabIndex={-1}>
          {tn('trabalho.downloads.registrados', downloads.length)}
        </span>
        <span className="spacer" />
        <StopDownloads size="sm" variant="subtle" count={downloads.filter(isRunning).length} />
        <Button
          size="sm"
          variant="subtle"
          disabled={downloads.every(isRunning)}
          onClick={({ currentTarget }) => {
            // With nothing left to clear this button is disabled, which would lose the focus.
            currentTarget.parentElement!.querySelector<HTMLElement>('[role=status]')!.focus()
            // The focus has to move first, while the button can still hold it. The status text
            // accepts it from a script because of its tabIndex of -1, without becoming a stop for
            // the Tab key.
            clearDownloads('trabalho.toast.limpar_erro')
          }}
        >
          {t('trabalho.downloads.limpar')}
        </Button>
      </div>
      {downloads.length === 0 ? (
        <Empty icon="📥" title={t('trabalho.downloads.vazio_titulo')}>
          {t('trabalho.downloads.vazio_texto')}
        </Empty>
      ) : (
        <div className="scroll">
          {downloads.map((task) => (
            <Download key={task.id} task={task} />
          ))}
        </div>
      )}
    </>
  )
}

/**
 * As it is memoized, a new list in the parent redraws only the rows whose task is another object.
 * A task must therefore be replaced, not changed in place, for its row to show the change.
 */
const Download = memo(function Download({ task }: { task: DownloadTask }) {
  const { t } = useI18n()
  // Called without using a result. The relative times below are worked out only when this row is
  // drawn, and memo holds back the parent's redraws while the task stays the same.
  useMinute()
  const { state, filename, destPath, datasetId, datasetName, startedAt, finishedAt, keptPath } = task
  const running = isRunning(task)
  // The same reason is drawn in two ways: as an alert when the state is 'error', and as a plain
  // line in any other state.
  const reason = reasonOf(task)
  // Null here means that the file may still be opened. Any other value disables the open button,
  // even when the state is 'done'.
  const replaced = replacedText(task)
  return (
    <article className="download" aria-label={filename} tabIndex={-1}>
      <Icon>{kindIcon('unknown')}</Icon>
      <b className="cut start" title={filename}>
        <bdi>{filename}</bdi>
      </b>
      <span className={`tag ${TAG_OF[state]}`}>{t(`trabalho.download.estado.${state}`)}</span>
      <span className="mono small faint cut start" title={destPath}>
        <bdi>{shortPath(destPath, 70)}</bdi>
      </span>
      <div className="small">
        <span className="tag mod exact" title={t('trabalho.downloads.dataset_origem')}>
          {datasetId}
        </span>
        <span className="dim cut" title={datasetName}>
          {datasetName}
        </span>
        <span className="spacer" />
        <span className="faint when" title={dateTime(startedAt)}>
          {t('trabalho.downloads.iniciado', { quando: relativeTime(startedAt) })}
        </span>
      </div>
      {running && <ProgressBar thin value={task.totalBytes ? percentOf(task) : null} label={filename} />}
      {reason && state === 'error' && (
        <Alert kind="error" title={t('trabalho.downloads.falhou_titulo')}>
          {reason}
        </Alert>
      )}
      {reason && state !== 'error' && <p className="small dim">{reason}</p>}
      {replaced && <p className="small dim">{replaced}</p>}
      {keptPath && (
        <p className="small dim" title={keptPath}>
          {t('downloads.guardado', { arquivo: baseName(keptPath) })}
        </p>
      )}
      <div className="foot">
        {running && <Received task={task} />}
        {state === 'done' && (
          <span className="dim">
            {fileSize(task.receivedBytes)}
            {finishedAt && ` · ${t('trabalho.downloads.concluido', { quando: relativeTime(finishedAt) })}`}
          </span>
        )}
        <span className="spacer" />
        {running && (
          <Button
            size="sm"
            variant="danger"
            onClick={({ currentTarget }) => {
              // The button will be gone, and the focus with it.
              currentTarget.closest('article')!.focus()
              // The article has taken the focus before this call, as the button is drawn only
              // while the task runs.
              cancelDownload(task, 'trabalho.toast.cancelar_erro')
            }}
          >
            {t('acao.cancelar')}
          </Button>
        )}
        <Button size="sm" variant="subtle" onClick={() => showInFolder(destPath)}>
          {t('trabalho.downloads.mostrar_pasta')}
        </Button>
        <Button size="sm" disabled={state !== 'done' || replaced !== null} onClick={() => openDownload(task)}>
          {t('trabalho.acao.abrir_visualizador')}
        </Button>
      </div>
    </article>
  )
})

/**
 * Drawn only for running tasks. A missing total and a total of 0 are treated alike: the "of total"
 * part is left out and a text for the unknown size replaces the percentage. The progress bar makes
 * the same test and then gets null instead of a value.
 */
function Received({ task }: { task: DownloadTask }) {
  const { t } = useI18n()
  const { receivedBytes, totalBytes } = task
  // Starts with its own space because it directly follows the received size. Without a total it is
  // empty, so no gap is left before the dot.
  const of = totalBytes ? ` ${t('trabalho.downloads.de_total', { total: fileSize(totalBytes) })}` : ''
  return (
    <span className="dim">
      {fileSize(receivedBytes)}
      {of} ·{' '}
      {totalBytes ? <b>{number(percentOf(task), 1)} %</b> : t('trabalho.downloads.tamanho_desconhecido')}
    </span>
  )
}
