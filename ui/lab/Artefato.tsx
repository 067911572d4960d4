/*
 * Shows one artifact of a run under a heading, with a body chosen by its type and by the data it
 * carries. Images, tables and texts are shown in place; whatever is left gets a description and
 * buttons for its file. Opening, enlarging and revealing are left to the callbacks of the parent.
 * Only TextoArtefato holds state, because it may have to read its text from disk first.
 */
import { useEffect, useState } from 'react'
import type { Artifact } from '../../shared/jobs'
import { descricaoVisivel, ResultTable, ResultText } from '../runs'
import { Alert, api, Button, Icon, IconButton, Loading, number, urlDeArquivo, useI18n } from '../shell'

const MAX_LINHAS_TABELA = 200
const MAX_TEXT_BYTES = 200_000

/**
 * Types without an entry here get the paperclip.
 */
const ICONS: Partial<Record<Artifact['type'], string>> = {
  plot: '📊',
  image: '📊',
  table: '🧮',
  text: '📝',
  model: '🤖',
  html: '🌐',
}

/**
 * Enlarging takes the whole artifact, while the other two callbacks need just a path and are
 * offered only when there is one.
 */
interface ArtefatoProps {
  artefato: Artifact
  onAmpliar: (artefato: Artifact) => void
  onMostrarNaPasta: (path: string) => void
  onAbrir: (path: string) => void
}

/** One outcome of a run. */
export function Artefato(props: ArtefatoProps) {
  const { t } = useI18n()
  const { artefato, onMostrarNaPasta } = props
  const { type, title, path } = artefato
  return (
    <section className="outcome">
      <div className="section-head">
        <Icon>{ICONS[type] ?? '📎'}</Icon>
        <h3>{title}</h3>
        <span className="spacer" />
        {path && (
          <IconButton
            size="sm"
            title={t('laboratorio.acao.mostrar_pasta')}
            onClick={() => onMostrarNaPasta(path)}
          >
            📁
          </IconButton>
        )}
      </div>
      <Body {...props} />
    </section>
  )
}

function Body({ artefato, onAmpliar, ...actions }: ArtefatoProps) {
  const { t } = useI18n()
  const { type, title, path, table } = artefato
  // The order of these cases matters: a plot without a path or a table without data falls through
  // to FileArtifact, which can still show the description.
  if ((type === 'plot' || type === 'image') && path)
    return (
      <button
        type="button"
        className="plot"
        title={t('laboratorio.artefato.ampliar')}
        onClick={() => onAmpliar(artefato)}
      >
        <img src={urlDeArquivo(path)} alt={title} />
      </button>
    )
  if (type === 'table' && table) {
    // The note below compares totalRows with the rows shown, so it also appears when the artifact
    // itself carries fewer rows than the total: 50 carried of 1000 reads as 50 of 1000.
    const rows = table.rows.slice(0, MAX_LINHAS_TABELA)
    return (
      <>
        <ResultTable columns={table.columns} rows={rows} />
        {table.totalRows > rows.length && (
          <p className="small faint">
            {t('laboratorio.artefato.linhas_parciais', {
              mostradas: number(rows.length),
              total: number(table.totalRows),
            })}
          </p>
        )}
      </>
    )
  }
  if (type === 'text') return <TextoArtefato artefato={artefato} />
  return <FileArtifact artefato={artefato} {...actions} />
}

function FileArtifact({ artefato, onMostrarNaPasta, onAbrir }: Omit<ArtefatoProps, 'onAmpliar'>) {
  const { t } = useI18n()
  // A visible description comes before the general sentence for models or other files.
  const { type, path, description } = artefato
  return (
    <>
      <p className="dim">
        {descricaoVisivel(description) ??
          t(type === 'model' ? 'laboratorio.artefato.modelo' : 'laboratorio.artefato.arquivo')}
      </p>
      {path ? (
        <>
          <p className="mono path">{path}</p>
          <div className="actions">
            <Button size="sm" icon="📁" onClick={() => onMostrarNaPasta(path)}>
              {t('laboratorio.acao.mostrar_pasta')}
            </Button>
            <Button size="sm" icon="↗" onClick={() => onAbrir(path)}>
              {t('laboratorio.artefato.abrir_sistema')}
            </Button>
          </div>
        </>
      ) : (
        <p className="faint">{t('laboratorio.artefato.sem_arquivo')}</p>
      )}
    </>
  )
}

/**
 * The path tells which file the answer belongs to, so that a result for an earlier one can be
 * recognised.
 */
type Reading = { path: string; text?: string; error?: string }

/** A text that the run announced, or the beginning of the file that it wrote. */
function TextoArtefato({ artefato: { content, path } }: { artefato: Artifact }) {
  const { t } = useI18n()
  const [read, setRead] = useState<Reading | null>(null)
  // Announced content wins over the file, even when it is empty; the disk is read only when
  // content is undefined.
  const wanted = content === undefined ? path : undefined
  useEffect(() => {
    if (!wanted) return
    // Cleared when the path changes or the component goes away, so that a late answer can't
    // replace a newer one.
    let current = true
    api.fs.readText(wanted, MAX_TEXT_BYTES).then((answer) => {
      if (current) setRead({ path: wanted, ...(answer.ok ? { text: answer.data } : { error: answer.error }) })
    })
    return () => {
      current = false
    }
  }, [wanted])

  // On the first render after a change of path, read still holds the previous file. Comparing
  // paths shows the loading state instead of the old text or error.
  if (wanted && read?.path !== wanted) return <Loading text={t('laboratorio.artefato.lendo')} />
  if (wanted && read?.error)
    return (
      <Alert kind="error" title={t('laboratorio.artefato.erro_leitura')}>
        {read.error}
      </Alert>
    )
  // Without content or path, text is undefined and ends in the same notice as blank text.
  const text = wanted ? read?.text : content
  if (!text?.trim()) return <p className="faint">{t('laboratorio.artefato.sem_texto')}</p>
  return <ResultText>{text}</ResultText>
}
