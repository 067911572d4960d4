import { type PublicDatasetNode, WHOLE_VERSION_FILES } from '../../shared/openneuro'
import { isRunning, StopDownloads, useDownloads } from '../downloads'
import { datasetSize } from '../openneuro'
import {
  Alert,
  api,
  Button,
  CodeBlock,
  fileSize,
  Modal,
  number,
  t,
  tellFailure,
  tn,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { dataladCommand, pyCommand, s3Command } from './addresses'

export interface WholeVersionProps {
  id: string
  dataset: PublicDatasetNode
  open: boolean
  onClose: () => void
}

/** How many files of a whole version wait or are on their way. */
export function useOnTheWay(id: string, version: string): number {
  return useDownloads(
    ({ downloads }) =>
      downloads.filter((task) => task.datasetId === id && task.wholeVersion === version && isRunning(task))
        .length,
  )
}

/** What it takes to bring all of a dataset home, and the button that begins. */
export function WholeVersion({ id, dataset, open, onClose }: WholeVersionProps) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  const { tag, summary } = dataset.latestSnapshot
  const totalFiles = summary?.totalFiles ?? null
  const onTheWay = useOnTheWay(id, tag)
  return (
    <Modal
      open={open}
      width="wide"
      title={t('dataset.modal.titulo', { id })}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t('acao.fechar')}
          </Button>
          <StopDownloads variant="danger" count={onTheWay} only={{ datasetId: id, tag }} />
          {onTheWay === 0 && (
            <Button
              variant="primary"
              title={t('dataset.modal.baixar_app_titulo')}
              loading={busy}
              onClick={() =>
                run(async () => {
                  if (await startBulkDownload(id, tag)) onClose()
                })
              }
            >
              {t('dataset.modal.baixar_app')}
            </Button>
          )}
        </>
      }
    >
      <div className="whole-version">
        <Alert kind="warning" title={t('dataset.modal.antes_titulo')}>
          {t('dataset.modal.tamanho')} <strong>{fileSize(datasetSize(dataset))}</strong>
          {totalFiles !== null && ` ${t('dataset.modal.em_arquivos', { total: number(totalFiles) })}`}.{' '}
          {t('dataset.modal.limite', { limite: number(WHOLE_VERSION_FILES) })}
        </Alert>
        <h3>{t('dataset.modal.passo1')}</h3>
        <p className="dim">
          {t('dataset.modal.passo1_antes')} <span className="mono">{tag}</span>{' '}
          {t('dataset.modal.passo1_meio')} <span className="mono">{id}</span>.{' '}
          {t('dataset.modal.passo1_depois')}
        </p>
        <hr />
        <h3>{t('dataset.modal.passo2')}</h3>
        <p className="dim">{t('dataset.modal.passo2_texto')}</p>
        <CodeBlock label={t('dataset.modal.s3')} code={s3Command(id)} />
        <CodeBlock label={t('dataset.modal.datalad')} code={dataladCommand(id)} />
        <CodeBlock label={t('dataset.modal.py')} code={pyCommand(id, tag)} />
        <p className="small faint">{t('dataset.modal.rodape', { id, tag })}</p>
      </div>
    </Modal>
  )
}

/** Answers whether the files are on their way. */
async function startBulkDownload(datasetId: string, tag: string): Promise<boolean> {
  const answer = await api.downloads.dataset({ datasetId, tag })
  if (!answer.ok) {
    // Whoever has stopped it knows.
    if (answer.code !== 'CANCELED') tellFailure('dataset.toast.dataset_falhou', answer.error)
    return false
  }
  const queued = t('dataset.toast.enfileirados_msg', {
    arquivos: tn('dataset.toast.enfileirados', answer.data.length),
  })
  useStore.getState().toast({
    kind: answer.note ? 'warning' : 'success',
    title: t('dataset.toast.dataset_iniciado'),
    message: answer.note ? `${queued} ${answer.note}` : queued,
  })
  return true
}
