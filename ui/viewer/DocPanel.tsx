/*
 * Decides what a document's panel shows: a wait, the conversion card, a viewer, or a notice that
 * the file can't be shown. The phase of the conversion drives this choice. A finished conversion
 * hands its own path and kind to the viewer, while marks, folder actions and warnings about
 * changes keep using the path of the document that was opened. A new rereading count remounts the
 * viewer and, if a converted copy was on display, converts the source again first.
 */
import { memo, useCallback, useEffect, useState } from 'react'
import { detectExt, ENDINGS, type ImageKind } from '../../shared/files'
import {
  Alert,
  api,
  Button,
  Empty,
  errorMessage,
  IconButton,
  Loading,
  type OpenDocument,
  openLab,
  ShowPart,
  Tag,
  unwrap,
  useI18n,
  useStore,
} from '../shell'
import { showInFolder } from './actions'
import { CartaoConversao, ModalLeitores } from './ConversionCard'
import { formatoDeOrigem, type Phase, precisaConverter, tipoConvertido } from './conversion'
import { iconeDoTipo } from './document'
import type { DocAttachment, PanelMark } from './panel'
import { type FileRecord, markPanel, mayDiscard, rereadOutdated, useViewer } from './state'
import { viewerOf } from './viewers'

interface DocPanelProps {
  doc: OpenDocument
  /** Undefined while the back end is still asked. */
  arquivo: FileRecord | undefined
  anexo: DocAttachment | undefined
  /** With each one the file is shown anew. */
  rereadings: number
  displayed: boolean
  resting: boolean
  inUse: boolean
}

/** One document: its conversion, when it needs one, and then its viewer. */
export const DocPanel = memo(function DocPanel(props: DocPanelProps) {
  // Since the component is memoized, a parent that passes a fresh object or callback with each
  // render would undo the saving.
  const { doc, arquivo, anexo, rereadings, displayed, resting, inUse } = props
  const { t } = useI18n()
  // Goes from ocioso to convertendo, then to pronto or erro. From erro the user may try again or
  // choose dispensado, which lifts the gate and shows the file as it is.
  const [fase, setFase] = useState<Phase>({ state: 'ocioso' })
  const [saibaMais, setSaibaMais] = useState(false)
  // Null both while the record is awaited and when it arrived in another state. The gate below
  // tells the two apart by looking at arquivo itself.
  const entry = arquivo?.state === 'pronto' ? arquivo.entry : null
  // Must keep its identity between renders: DocViewer clears the mark whenever this function
  // changes, so an inline one would wipe the mark with each render.
  const onMark = useCallback((mark: PanelMark) => markPanel(doc.path, mark), [doc.path])

  const convert = async (force: boolean) => {
    // Converting anew replaces the viewer and what was done in it, hence the question before
    // anything changes. A refusal leaves the phase untouched.
    if (force && !(await mayDiscard('convert', [doc.path]))) return
    // Drops the earlier result as well, so a viewer of the converted copy unmounts and the card
    // with its progress takes its place.
    setFase({ state: 'convertendo' })
    try {
      const result = unwrap(await api.img.convert(doc.path, { force }))
      setFase({ state: 'pronto', result })
      // Only the first note becomes a toast, and none appears without notes. The full list is in
      // the tooltip of the tag above the viewer.
      const [message] = result.notes
      const title = t('visualizador.conversao.concluida', { leitor: result.reader })
      if (message) useStore.getState().toast({ kind: 'info', title, message })
    } catch (error) {
      // Anything thrown in the block above ends here, and its text appears in the card's alert.
      setFase({ state: 'erro', reason: errorMessage(error) })
    }
  }

  const converted = fase.state === 'pronto' ? fase.result : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: what a changed file was converted into is of no use
  useEffect(() => {
    // Does nothing on mount, when there is no result yet. Later it renews the copy without
    // forcing, and so without asking about unsaved work.
    if (converted) convert(false)
  }, [rereadings])
  // A gated document waits for its record first, so that the card doesn't appear before the header
  // is known. If the record came but isn't pronto, the card is shown without the file's size.
  const gated = !converted && fase.state !== 'dispensado' && precisaConverter(doc.path, doc.kind, entry)
  return (
    <>
      <Outdated path={doc.path} />
      {gated && !arquivo ? (
        <Loading text={t('visualizador.conversao.lendo_cabecalho')} />
      ) : gated ? (
        <CartaoConversao
          doc={doc}
          arquivo={entry}
          fase={fase}
          displayed={displayed}
          onConverter={() => convert(false)}
          onSaibaMais={() => setSaibaMais(true)}
          onAbrirAssimMesmo={() => setFase({ state: 'dispensado' })}
        />
      ) : (
        <>
          {converted && (
            <div className="tools">
              <div>
                <Tag
                  variant="ok"
                  title={converted.notes.join('\n') || t('visualizador.convertido.sem_observacoes')}
                >
                  {t('visualizador.convertido.por', { leitor: converted.reader })}
                </Tag>
                <span className="cut" title={converted.path}>
                  {t('visualizador.convertido.origem', { formato: converted.sourceFormat })}
                  {' · '}
                  {t(converted.cached ? 'visualizador.convertido.do_cache' : 'visualizador.convertido.agora')}
                </span>
                <span className="spacer" />
                <IconButton
                  size="sm"
                  title={t('visualizador.convertido.reconverter')}
                  onClick={() => convert(true)}
                >
                  🔄
                </IconButton>
              </div>
            </div>
          )}
          <DocViewer
            key={rereadings}
            doc={doc}
            path={converted?.path ?? doc.path}
            kind={converted ? tipoConvertido(converted.kind) : doc.kind}
            attachment={anexo}
            displayed={displayed}
            resting={resting}
            inUse={inUse}
            onMark={onMark}
          />
        </>
      )}
      <ModalLeitores
        open={saibaMais && displayed}
        formato={formatoDeOrigem(doc.path, entry)}
        onClose={() => setSaibaMais(false)}
      />
    </>
  )
})

/** Says that a file has changed since it was read, where reading it again would cost what was done on it. */
function Outdated({ path }: { path: string }) {
  const { t } = useI18n()
  // Tests whether the path is a key at all; the value stored under it plays no part.
  const isOutdated = useViewer(({ outdated }) => path in outdated)
  if (!isOutdated) return null
  return (
    <div className="outdated">
      <Alert
        kind="warning"
        title={t('visualizador.mudou.titulo')}
        action={
          <Button size="sm" onClick={() => rereadOutdated(path)}>
            {t('visualizador.mudou.ler')}
          </Button>
        }
      >
        {t('visualizador.mudou.texto')}
      </Alert>
    </div>
  )
}

interface DocViewerProps {
  /**
   * Stays the document that was opened, even when path leads to a converted copy. The viewer gets
   * both: for a source A converted into B, path is B and original is A, unless doc.original names
   * another file.
   */
  doc: OpenDocument
  /** Of the file to show, converted or not. */
  path: string
  kind: ImageKind
  attachment: DocAttachment | undefined
  displayed: boolean
  resting: boolean
  inUse: boolean
  onMark(mark: PanelMark): void
}

function DocViewer({ doc, path, kind, ...props }: DocViewerProps) {
  // Read here without being taken out of props, so the viewer still receives it to set marks of
  // its own.
  const { onMark } = props
  // What a viewer had to lose has gone with it.
  useEffect(() => () => onMark(null), [onMark])

  // Found by kind and path together. With no viewer for them, the notice with its two ways out
  // appears instead.
  const viewer = viewerOf(kind, path)
  return viewer ? (
    <ShowPart key={path} part={viewer} props={{ path, original: doc.original ?? doc.path, ...props }} />
  ) : (
    <NotShowable doc={doc} />
  )
}

function NotShowable({ doc: { path, name, kind } }: { doc: OpenDocument }) {
  const { t } = useI18n()
  const isSpreadsheet = ENDINGS.spreadsheet.includes(detectExt(name))
  // The middle part of the translation keys. Spreadsheets are tested first, so their ending
  // outweighs the kind. An archive gives visualizador.nao_exibivel.compactado_titulo, and anything
  // else visualizador.nao_exibivel.titulo.
  const which = isSpreadsheet ? 'planilha_' : kind === 'archive' ? 'compactado_' : ''
  return (
    <Empty
      icon={iconeDoTipo(kind)}
      title={t(`visualizador.nao_exibivel.${which}titulo`)}
      action={
        <>
          <Button icon="📁" onClick={() => showInFolder(path)}>
            {t('visualizador.acao.mostrar_pasta')}
          </Button>
          <Button icon="📈" onClick={() => openLab({ files: [path] })}>
            {t('visualizador.acao.analisar_r')}
          </Button>
        </>
      }
    >
      {t(`visualizador.nao_exibivel.${which}texto`, { nome: name })}
    </Empty>
  )
}
