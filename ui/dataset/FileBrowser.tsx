import { useMemo, useState } from 'react'
import type { DatasetSnapshot, SnapshotFile } from '../../shared/openneuro'
import { useDownloads } from '../downloads'
import { Alert, api, Button, Empty, IconButton, Loading, number, unwrap, useI18n, useReading } from '../shell'
import { FileRow, FolderRow } from './FileRow'
import { type Crumb, firstOfEach, inOrder, joinPath, ROOT_CRUMB, taskByPath } from './listing'

const PAGE_SIZE = 50

export interface FileBrowserProps {
  datasetId: string
  version: DatasetSnapshot
}

/** The version's folders, one at a time. */
export function FileBrowser({ datasetId, version }: FileBrowserProps) {
  const { t, tn } = useI18n()
  const [trail, setTrail] = useState([ROOT_CRUMB])
  const [visibleCount, setVisibleCount] = useState(PAGE_SIZE)
  const crumb = trail.at(-1)!
  const [reading, readAgain] = useListing(datasetId, version, crumb)
  const downloads = useDownloads((state) => state.downloads)
  const tasks = useMemo(
    () => taskByPath(downloads, datasetId, version.tag),
    [downloads, datasetId, version.tag],
  )

  const showFolder = (next: Crumb[]) => {
    setTrail(next)
    setVisibleCount(PAGE_SIZE)
  }
  const enterDirectory = ({ id, filename }: SnapshotFile) =>
    showFolder([...trail, { tree: id, label: filename, path: joinPath(crumb.path, filename) }])

  const entries = reading.state === 'read' ? reading.data : []
  const shown = firstOfEach(entries, visibleCount)
  const hidden = entries.length - shown.length
  return (
    <section>
      <div className="section-head">
        <h2>{t('dataset.arquivos.titulo')}</h2>
        {entries.length > 0 && (
          <span className="small faint">{tn('dataset.arquivos.itens', entries.length)}</span>
        )}
        <span className="spacer" />
        <IconButton size="sm" title={t('dataset.arquivos.atualizar_titulo')} onClick={readAgain}>
          ⟳
        </IconButton>
      </div>
      <Trail
        datasetId={datasetId}
        trail={trail}
        onChoose={(index) => showFolder(trail.slice(0, index + 1))}
      />
      {reading.state === 'reading' && <Loading text={t('dataset.arquivos.carregando')} />}
      {reading.state === 'failed' && (
        <Alert kind="error" title={t('dataset.arquivos.erro_titulo')} onRetry={readAgain}>
          {reading.reason}
        </Alert>
      )}
      {reading.state === 'read' && entries.length === 0 && (
        <Empty icon="📂" title={t('dataset.arquivos.vazio_titulo')}>
          {t('dataset.arquivos.vazio_texto')}
        </Empty>
      )}
      {entries.length > 0 && (
        <>
          <div className="files">
            {shown.map((entry) => {
              if (entry.directory)
                return (
                  <FolderRow
                    key={entry.filename}
                    name={entry.filename}
                    onOpen={() => enterDirectory(entry)}
                  />
                )
              const path = joinPath(crumb.path, entry.filename)
              return (
                <FileRow
                  key={entry.filename}
                  datasetId={datasetId}
                  datasetName={version.description.Name}
                  tag={version.tag}
                  entry={entry}
                  path={path}
                  task={tasks.get(path)}
                />
              )
            })}
          </div>
          {hidden > 0 && (
            <Button
              size="sm"
              variant="ghost"
              className="below"
              onClick={() => setVisibleCount(visibleCount + PAGE_SIZE)}
            >
              {t('dataset.arquivos.mostrar_mais', {
                mostrar: number(firstOfEach(entries, visibleCount + PAGE_SIZE).length - shown.length),
                total: number(hidden),
              })}
            </Button>
          )}
          <p className="small faint">{t('dataset.arquivos.dica')}</p>
        </>
      )}
    </section>
  )
}

/** The entries of a folder in their order, and how to read them anew. The root's came with the dataset. */
function useListing(datasetId: string, { tag, files = [] }: DatasetSnapshot, { tree }: Crumb) {
  const [isStale, setStale] = useState(false)
  const known = useMemo(() => inOrder(files), [files])
  const isKnown = tree === null && !isStale && known.length > 0
  const [reading, again] = useReading(isKnown ? null : `${tree}`, async () =>
    inOrder(unwrap(await api.neuro.files(datasetId, tag, tree))),
  )
  const readAgain = () => {
    setStale(true)
    again()
  }
  return [isKnown ? ({ state: 'read', data: known } as const) : reading, readAgain] as const
}

interface TrailProps {
  datasetId: string
  trail: Crumb[]
  onChoose: (index: number) => void
}

function Trail({ datasetId, trail, onChoose }: TrailProps) {
  const { t } = useI18n()
  return (
    <div className="trail">
      {trail.map(({ label, path }, index) => {
        const isRoot = index === 0
        const name = isRoot ? datasetId : label
        return (
          <span key={path}>
            {!isRoot && <span className="faint">/</span>}
            {index === trail.length - 1 ? (
              <span className="mono current">{name}</span>
            ) : (
              <Button
                size="sm"
                variant="subtle"
                className="mono"
                title={t('dataset.arquivos.voltar_para', {
                  pasta: isRoot ? t('dataset.arquivos.raiz') : label,
                })}
                onClick={() => onChoose(index)}
              >
                {name}
              </Button>
            )}
          </span>
        )
      })}
    </div>
  )
}
