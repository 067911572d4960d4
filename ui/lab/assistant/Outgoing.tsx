/*
 * Lays out the summary of the chosen folder for the user to read before a request: detail level,
 * kinds of files, BIDS facts, table columns, sample rows and the file list. It works from the
 * context object it is given and changes none of it. The level is settled once at the top and
 * passed down, so that the notice and the note on tables speak of the same one. Only the choice
 * between a short and a full file list is kept in the store.
 */
import type { AssistantContext, AssistantContextTable, ContextLevel } from '../../../shared/assistant'
import type { ImageKind } from '../../../shared/files'
import { contarPorTipo, contextTables, detalheDaColuna, nivelDoEnvio, rotuloDoTipo } from '../../assistant'
import {
  Alert,
  Button,
  fileSize,
  Icon,
  kindIcon,
  kindLabel,
  number,
  openSettings,
  Scroll,
  Tag,
  useI18n,
  useStore,
} from '../../shell'
import { useAssistente } from './state'

/**
 * Limits what is listed on screen at first; the context itself is not cut.
 */
const MAX_ARQUIVOS_RESUMO = 40

/** Everything that the summary of the folder holds, as it will be sent. */
export function Outgoing({ contexto }: { contexto: AssistantContext }) {
  const { t, tn } = useI18n()
  // Undefined until the settings are loaded, or if they hold no level; nivelDoEnvio has to cope
  // with that.
  const preferred = useStore(({ settings }) => settings?.assistantContextLevel)
  // Goes into translation keys below, so a new ContextLevel needs its own titulo, texto and table
  // note in each language.
  const nivel = nivelDoEnvio(contexto, preferred)
  // Pairs of kind and count. It counts the entries of contexto.files, whereas the heading shows
  // contexto.fileCount.
  const kinds = contarPorTipo(contexto.files)
  const tables = contextTables(contexto)
  // Absent for folders without such data, which leaves out the whole block.
  const { bids } = contexto
  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.assistente.envio.titulo')}</h2>
        <span className="spacer" />
        <span className="small dim">{tn('laboratorio.assistente.envio.arquivos', contexto.fileCount)}</span>
      </div>
      <Alert
        title={t(`laboratorio.assistente.envio.nivel.${nivel}.titulo`)}
        action={
          <Button size="sm" onClick={() => openSettings('aparencia')}>
            {t('laboratorio.assistente.envio.nivel.trocar')}
          </Button>
        }
      >
        {t(`laboratorio.assistente.envio.nivel.${nivel}.texto`)}
        <br />
        {t('laboratorio.assistente.envio.nivel.nunca')}
      </Alert>
      {contexto.amostrado && (
        <Alert kind="warning" title={t('laboratorio.assistente.envio.amostrado.titulo')}>
          {t('laboratorio.assistente.envio.amostrado.texto')}
        </Alert>
      )}
      {kinds.length > 0 && (
        <>
          <h3>{t('laboratorio.assistente.envio.tipos')}</h3>
          <div className="tags">
            {kinds.map(([kind, count]) => (
              <Tag key={kind}>
                <Icon>{kindIcon(kind as ImageKind)}</Icon> {kindLabel(kind as ImageKind)} · {number(count)}
              </Tag>
            ))}
          </div>
        </>
      )}
      {bids && (
        <>
          <h3>{t('laboratorio.assistente.envio.bids.titulo')}</h3>
          <div className="tags">
            <Tag>{tn('laboratorio.assistente.envio.bids.sujeitos', bids.subjects)}</Tag>
            <Tag>{tn('laboratorio.assistente.envio.bids.sessoes', bids.sessions)}</Tag>
            {bids.modalities.map((modality) => (
              <Tag key={modality} variant="violet">
                {modality}
              </Tag>
            ))}
          </div>
        </>
      )}
      {tables.length > 0 && <Tables tables={tables} nivel={nivel} />}
      {contexto.files.length > 0 && <Files files={contexto.files} />}
    </section>
  )
}

/**
 * Goes over the tables twice: first the columns of each, then the sample rows of those that have
 * any. This keeps the structure apart from actual data rows.
 */
function Tables({ tables, nivel }: { tables: AssistantContextTable[]; nivel: ContextLevel }) {
  const { t, tn } = useI18n()
  // Drops tables whose amostra is missing or empty; with none left, the heading and note on
  // samples go as well. Tables with linhas null are still listed, just without a row count, while
  // a count of 0 is shown.
  const sampled = tables.filter(({ amostra }) => amostra?.length)
  return (
    <>
      <h3>{t('laboratorio.assistente.envio.tabelas.titulo')}</h3>
      {tables.map(({ relPath, linhas, colunas }) => (
        <div key={relPath}>
          <p className="mono">
            {relPath}
            {linhas !== null && <span className="dim"> · {tn('assistente.estrutura.linhas', linhas)}</span>}
          </p>
          <ul className="sent-columns">
            {colunas.map((column) => (
              <li key={column.nome}>
                {column.nome}
                <span className="dim">
                  {column.tipo && ` ${rotuloDoTipo(t, column.tipo)}`} {detalheDaColuna(t, tn, column)}
                </span>
              </li>
            ))}
          </ul>
        </div>
      ))}
      <p className="small faint">{t(`laboratorio.assistente.envio.tabelas.nota.${nivel}`)}</p>
      {sampled.length > 0 && (
        <>
          <h3>{t('laboratorio.assistente.envio.tabelas.amostra.titulo')}</h3>
          {sampled.map(({ relPath, amostra }) => (
            <div key={relPath}>
              <p className="mono">{relPath}</p>
              <Scroll as="pre" className="block sample">
                {amostra?.join('\n')}
              </Scroll>
            </div>
          ))}
          <p className="small faint">{t('laboratorio.assistente.envio.tabelas.amostra.nota')}</p>
        </>
      )}
    </>
  )
}

/**
 * Shows the first files in the order of the context and offers the rest on request. The button
 * appears only above the limit: exactly 40 files are all listed without it.
 */
function Files({ files }: Pick<AssistantContext, 'files'>) {
  const { t } = useI18n()
  // Kept in the store, so the choice survives when this section is unmounted.
  const whole = useAssistente((state) => state.verEnvio)
  // With 55 files, 40 are listed at first and the line below reads 40 of 55; after a click on the
  // button all 55 are, and the next click goes back to 40.
  const listed = whole ? files : files.slice(0, MAX_ARQUIVOS_RESUMO)
  return (
    <>
      <h3>{t('laboratorio.assistente.envio.lista.titulo')}</h3>
      <ul className="sent-files">
        {listed.map(({ relPath, kind, resumo, sizeBytes }) => (
          <li key={relPath} title={relPath}>
            <Icon>{kindIcon(kind as ImageKind)}</Icon>
            <span className="cut">{relPath}</span>
            <span className="dim">{fileSize(sizeBytes)}</span>
            {resumo && <p className="faint">{resumo}</p>}
          </li>
        ))}
      </ul>
      {files.length > MAX_ARQUIVOS_RESUMO && (
        <div className="actions">
          <span className="small faint">
            {t('laboratorio.assistente.envio.lista.parcial', {
              mostrados: number(listed.length),
              total: number(files.length),
            })}
          </span>
          <Button size="sm" variant="subtle" onClick={() => useAssistente.setState({ verEnvio: !whole })}>
            {whole
              ? t('laboratorio.assistente.envio.lista.menos')
              : t('laboratorio.assistente.envio.lista.mais', { n: number(files.length) })}
          </Button>
        </div>
      )}
    </>
  )
}
