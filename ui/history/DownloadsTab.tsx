import { memo } from 'react'
import { tipoDoCaminho } from '../../shared/files'
import type { DownloadTask } from '../../shared/openneuro'
import {
  isRunning,
  percentOf,
  reasonOf,
  reloadDownloads,
  replacedText,
  StopDownloads,
  useDownloads,
} from '../downloads'
import {
  Ago,
  Button,
  baseName,
  dateTime,
  dirName,
  fileSize,
  Icon,
  IconButton,
  kindIcon,
  kindLabel,
  navigate,
  number,
  ProgressBar,
  ROUTES,
  Spinner,
  shortPath,
  showInFolder,
  Tag,
  type TagVariant,
  useI18n,
  useOneAtATime,
} from '../shell'
import { cancel, clear, openDownload, VIEWABLE_KINDS } from './actions'
import { LogList, TotalItem } from './LogList'

const FILTERS: Record<'todos' | 'andamento' | 'concluidos' | 'problemas', DownloadTask['state'][]> = {
  todos: ['queued', 'downloading', 'done', 'error', 'canceled'],
  andamento: ['queued', 'downloading'],
  concluidos: ['done'],
  problemas: ['error', 'canceled'],
}

const TAGS: Record<DownloadTask['state'], TagVariant | undefined> = {
  queued: undefined,
  downloading: 'violet',
  done: 'ok',
  error: 'err',
  canceled: 'warn',
}

/** Every transfer of the list, the newest first. */
export function DownloadsTab() {
  const { t } = useI18n()
  const downloads = useDownloads((state) => state.downloads)
  const [clearing, runClearing] = useOneAtATime()
  return (
    <LogList
      family="downloads"
      items={downloads}
      filters={FILTERS}
      totals={<Totals downloads={downloads} />}
      actions={
        <>
          <StopDownloads size="sm" variant="subtle" count={downloads.filter(isRunning).length} />
          <Button
            size="sm"
            variant="subtle"
            title={t('historico.downloads.atualizar_dica')}
            onClick={reloadDownloads}
          >
            {t('acao.atualizar')}
          </Button>
          <Button
            size="sm"
            variant="subtle"
            title={t('historico.downloads.limpar_dica')}
            loading={clearing}
            disabled={downloads.every(isRunning)}
            onClick={() => runClearing(clear)}
          >
            {t('historico.downloads.limpar')}
          </Button>
        </>
      }
      icon="📥"
      onBegin={() => navigate(ROUTES.explore)}
      head={
        <tr>
          <th>{t('historico.downloads.col.dataset')}</th>
          <th>{t('historico.downloads.col.arquivo')}</th>
          <th>{t('historico.downloads.col.recebido')}</th>
          <th>{t('historico.downloads.col.estado')}</th>
          <th>{t('historico.downloads.col.inicio')}</th>
          <th>{t('historico.downloads.col.acoes')}</th>
        </tr>
      }
      row={(task) => <DownloadRow key={task.id} task={task} />}
    />
  )
}

/** Of the whole list, whatever the filter. */
const Totals = memo(function Totals({ downloads }: { downloads: DownloadTask[] }) {
  const { t } = useI18n()
  const received = downloads.reduce((sum, { receivedBytes }) => sum + Math.max(0, receivedBytes), 0)
  const inState = (state: DownloadTask['state']) => downloads.filter((task) => task.state === state).length
  const item = (name: 'arquivos' | 'volume' | 'concluidos' | 'andamento' | 'falha', value: string) => (
    <TotalItem label={t(`historico.downloads.total.${name}`)} value={value} />
  )
  return (
    <div className="totals">
      {item('arquivos', number(downloads.length))}
      {item('volume', fileSize(received))}
      {item('concluidos', number(inState('done')))}
      {item('andamento', number(downloads.filter(isRunning).length))}
      {item('falha', number(inState('error')))}
    </div>
  )
})

const DownloadRow = memo(function DownloadRow({ task }: { task: DownloadTask }) {
  const { t } = useI18n()
  const { datasetId, datasetName, filename, destPath, state, startedAt, finishedAt, keptPath } = task
  const name = baseName(filename)
  const folder = dirName(filename)
  const kind = tipoDoCaminho(filename)
  const running = isRunning(task)
  const reason = reasonOf(task)
  const replaced = replacedText(task)
  const started = finishedAt
    ? t('historico.downloads.inicio_fim_dica', { inicio: dateTime(startedAt), fim: dateTime(finishedAt) })
    : t('historico.downloads.inicio_dica', { inicio: dateTime(startedAt) })
  return (
    <tr>
      <td title={[datasetId, datasetName].filter(Boolean).join(' — ')}>
        <div>{datasetName || datasetId}</div>
        <div className="mono faint">{datasetId}</div>
      </td>
      <td title={t('historico.downloads.destino_dica', { arquivo: filename, destino: destPath })}>
        <Icon>{kindIcon(kind)}</Icon>
        <div>
          <b>{name}</b>
        </div>
        <div className="dim">
          {folder && `${folder}/ · `}
          {kindLabel(kind)}
        </div>
        {reason && <div className={state === 'error' ? 'reason error' : 'reason dim'}>{reason}</div>}
        {replaced && <div className="reason dim">{replaced}</div>}
        {keptPath && (
          <div className="reason dim" title={keptPath}>
            {t('downloads.guardado', { arquivo: baseName(keptPath) })}
          </div>
        )}
      </td>
      <td>
        <Received task={task} />
      </td>
      <td>
        <div className="state">
          {state === 'downloading' && <Spinner />}
          <Tag variant={TAGS[state]} title={t(`historico.download.estado.${state}_dica`)}>
            {t(`historico.download.estado.${state}`)}
          </Tag>
        </div>
      </td>
      <td title={started}>
        <div>
          <Ago iso={startedAt} />
        </div>
        <div className="faint">{dateTime(startedAt)}</div>
      </td>
      <td>
        {state === 'done' && !replaced && VIEWABLE_KINDS.has(kind) && (
          <IconButton
            size="sm"
            title={t('historico.downloads.abrir_dica', { arquivo: name })}
            onClick={() => openDownload(task, kind)}
          >
            🧠
          </IconButton>
        )}
        <IconButton
          size="sm"
          title={t('historico.downloads.pasta_dica', { caminho: shortPath(destPath, 70) })}
          onClick={() => showInFolder(destPath, 'historico.toast.pasta_erro')}
        >
          📂
        </IconButton>
        {running && (
          <IconButton size="sm" title={t('historico.downloads.cancelar_dica')} onClick={() => cancel(task)}>
            ✕
          </IconButton>
        )}
      </td>
    </tr>
  )
})

function Received({ task }: { task: DownloadTask }) {
  const { t } = useI18n()
  const { receivedBytes, totalBytes, filename } = task
  return (
    <>
      <div>
        {fileSize(receivedBytes)}{' '}
        {totalBytes ? (
          <span className="faint">
            {t('historico.downloads.de_total', { tamanho: fileSize(totalBytes) })}
          </span>
        ) : null}
      </div>
      {isRunning(task) &&
        (totalBytes ? (
          <ProgressBar thin value={percentOf(task)} label={filename} />
        ) : (
          <div className="faint">{t('historico.downloads.sem_tamanho')}</div>
        ))}
    </>
  )
}
