import { memo } from 'react'
import { tipoDoCaminho } from '../../shared/files'
import type { DownloadTask, SnapshotFile } from '../../shared/openneuro'
import { isRunning, percentOf, reasonOf, stopsAfterNow } from '../downloads'
import {
  api,
  Button,
  baseName,
  fileSize,
  Icon,
  kindIcon,
  kindLabel,
  openDocuments,
  ProgressBar,
  t,
  tellFailure,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { isViewable } from './listing'
import { openWhenDone } from './openWhenDone'

export function FolderRow({ name, onOpen }: { name: string; onOpen: () => void }) {
  const { t } = useI18n()
  return (
    <button
      type="button"
      className="file folder"
      title={t('dataset.arquivos.abrir_pasta_titulo', { pasta: name })}
      onClick={onOpen}
    >
      <Icon>📁</Icon>
      <span className="cut">{name}/</span>
      <span className="size">—</span>
      <span className="into">›</span>
    </button>
  )
}

export interface FileRowProps {
  datasetId: string
  datasetName: string | null
  /** The version that is shown. */
  tag: string
  entry: SnapshotFile
  /** From the version's root. */
  path: string
  /** Its newest download. */
  task: DownloadTask | undefined
}

export const FileRow = memo(function FileRow(props: FileRowProps) {
  const { entry, path, task } = props
  const { t } = useI18n()
  const [, ask] = useOneAtATime()
  const kind = tipoDoCaminho(entry.filename)
  const hasAddress = entry.urls.length > 0
  const isBusy = task !== undefined && isRunning(task)
  return (
    <div className="file">
      <Icon>{kind === 'unknown' ? '📄' : kindIcon(kind)}</Icon>
      {/* In a folder, names begin alike and differ at their ends. */}
      <span className="cut start" title={`${kindLabel(kind)} — ${path}`}>
        <bdi>{entry.filename}</bdi>
      </span>
      <span className="size">{fileSize(entry.size)}</span>
      <Button
        size="sm"
        variant="subtle"
        disabled={!hasAddress || isBusy}
        title={t(hasAddress ? 'dataset.arquivos.baixar_titulo' : 'dataset.arquivos.sem_url_titulo')}
        onClick={() => ask(() => startFileDownload(props, false))}
      >
        {t(isBusy ? 'dataset.arquivos.baixando' : 'dataset.arquivos.baixar')}
      </Button>
      {isViewable(entry.filename) && (
        <Button
          size="sm"
          disabled={!hasAddress || isBusy}
          title={t(hasAddress ? 'dataset.arquivos.abrir_titulo' : 'dataset.arquivos.sem_url_curto')}
          onClick={() => ask(() => openFile(props))}
        >
          {t('acao.abrir')}
        </Button>
      )}
      {task && <Transfer task={task} />}
    </div>
  )
})

/** How the download of a file stands. */
function Transfer({ task }: { task: DownloadTask }) {
  const { t } = useI18n()
  const { state, receivedBytes, totalBytes, destPath, keptPath, filename } = task
  if (state === 'done')
    return (
      <>
        <span className="state saved">
          {t('dataset.arquivos.salvo_em')}{' '}
          <span className="mono cut start" title={destPath}>
            <bdi>{destPath}</bdi>
          </span>
        </span>
        {keptPath && (
          <span className="state" title={keptPath}>
            {t('downloads.guardado', { arquivo: baseName(keptPath) })}
          </span>
        )}
      </>
    )
  if (state === 'canceled') return reasonOf(task) && <span className="state">{reasonOf(task)}</span>
  if (state === 'error')
    return <span className="state failed">{reasonOf(task) || t('dataset.arquivos.erro_desconhecido')}</span>
  return (
    <>
      <ProgressBar thin value={percentOf(task)} label={filename} />
      <span className="state">
        {t(state === 'queued' ? 'dataset.arquivos.na_fila' : 'dataset.arquivos.baixando')}
        {' · '}
        {fileSize(receivedBytes)}
        {totalBytes !== null && ` / ${fileSize(totalBytes)}`}
      </span>
    </>
  )
}

/** Opens the copy that is here, with all that was done to it. Only without one, the published file is brought. */
async function openFile(props: FileRowProps) {
  const { datasetId, entry, path, tag } = props
  const name = entry.filename
  const isStopped = stopsAfterNow()
  const found = await api.downloads.find({ datasetId, tag, filename: path, urls: entry.urls })
  if (!found.ok) return tellFailure('dataset.toast.abrir_falhou', found.error)
  if (found.data === null) return isStopped() ? undefined : startFileDownload(props, true)
  const { path: caminho, otherVersion } = found.data
  useStore.getState().toast({
    kind: otherVersion === undefined ? 'info' : 'warning',
    title: t('dataset.toast.copia_aberta'),
    message:
      otherVersion === undefined
        ? t('dataset.toast.copia_aberta_msg', { caminho })
        : otherVersion
          ? t('dataset.toast.copia_de_outra_versao', { caminho, versao: otherVersion, atual: tag })
          : t('dataset.toast.copia_de_versao_desconhecida', { caminho, atual: tag }),
  })
  openDocuments({ path: caminho, name, kind: tipoDoCaminho(name), datasetId })
}

async function startFileDownload(
  { datasetId, datasetName, entry, path, tag }: FileRowProps,
  openAfter: boolean,
) {
  const name = entry.filename
  const answer = await api.downloads.file({
    datasetId,
    ...(datasetName && { datasetName }),
    file: { ...entry, filename: path },
    tag,
  })
  if (!answer.ok) return tellFailure('dataset.toast.download_falhou', answer.error)
  const { toast } = useStore.getState()
  if (openAfter) {
    toast({
      kind: 'info',
      title: t('dataset.toast.baixando_para_abrir'),
      message: t('dataset.toast.baixando_para_abrir_msg', { arquivo: name }),
    })
    openWhenDone(answer.data, { name, kind: tipoDoCaminho(name) })
  } else
    toast({
      kind: 'success',
      title: t('dataset.toast.download_iniciado'),
      message: t('dataset.toast.download_iniciado_msg', { arquivo: name, destino: answer.data.destPath }),
    })
}
