/*
 * Renders the bar above the documents: opening, closing and splitting on the left, facts about the
 * active document in the middle, and actions on it to the right. Open documents come from the
 * shell's store and as props, while file records, the split and the opening flag come from the
 * viewer's state. The parts subscribe to just what they need, so that a change there redraws them
 * without the parent's help. With no active document the actions on it are disabled.
 */
import { useMemo, useState } from 'react'
import { AplicarIA } from '../apply-model'
import {
  Button,
  ConfirmDialog,
  IconButton,
  MODALITY_LABEL,
  type OpenDocument,
  openLab,
  shortPath,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { showInFolder } from './actions'
import { detectarModalidade, rotuloDoTipo } from './document'
import { pickFiles } from './picker'
import { closeDocuments, isUnsaved, openPaths, toggleSplit, useViewer } from './state'

/**
 * The limit handed to shortPath; the tooltip still carries the full path.
 */
const PATH_LENGTH = 72

export function Toolbar({ docs, active }: { docs: OpenDocument[]; active: OpenDocument | undefined }) {
  const { t } = useI18n()
  const isSplit = useViewer((state) => state.halves !== null)
  const opening = useViewer((state) => state.opening)
  // A split needs two different documents, so with none or one the button is disabled.
  const canSplit = docs.length > 1
  // Too few documents are tested first, so the tooltip explains the disabled button before it
  // speaks of the split. Two documents without a split give visualizador.divisao.dividir_dica.
  const splitHint = !canSplit ? 'indisponivel' : isSplit ? 'voltar_dica' : 'dividir_dica'
  return (
    <div className="tools">
      <div>
        <Button size="sm" variant="subtle" icon="📂" loading={opening} onClick={pickFiles}>
          {t('visualizador.acao.abrir_arquivos')}
        </Button>
        <CloseAll />
        <Button
          size="sm"
          variant="subtle"
          icon={isSplit ? '▣' : '◫'}
          pressed={isSplit}
          disabled={!canSplit}
          title={t(`visualizador.divisao.${splitHint}`)}
          onClick={toggleSplit}
        >
          {t(isSplit ? 'visualizador.divisao.voltar' : 'visualizador.divisao.dividir')}
        </Button>
        <span className="divider" />
        {active ? (
          <>
            {/* The formats of MEG keep EEG, too: the recording's own header tells which it is. */}
            {active.kind !== 'meg' && (
              <Tag title={rotuloDoTipo(active.kind, active.path)}>
                {rotuloDoTipo(active.kind, active.path)}
              </Tag>
            )}
            <Modality path={active.path} />
            <span className="cut faint" title={active.path}>
              {shortPath(active.path, PATH_LENGTH)}
            </span>
          </>
        ) : (
          <span className="faint">{t('visualizador.sem_aba')}</span>
        )}
        <span className="spacer" />
        <Shortcuts />
        <IconButton
          size="sm"
          title={t('visualizador.acao.mostrar_pasta')}
          disabled={!active}
          onClick={() => active && showInFolder(active.path)}
        >
          📁
        </IconButton>
        <Models docs={docs} active={active} />
        <Button
          size="sm"
          variant="primary"
          title={t('visualizador.acao.analisar_r_dica')}
          disabled={!active}
          onClick={() => active && openLab({ files: [active.path] })}
        >
          {t('visualizador.acao.analisar_r')}
        </Button>
      </div>
    </div>
  )
}

/** The BIDS modality of a document, when one can be told. */
export function Modality({ path }: { path: string }) {
  const { t } = useI18n()
  // Hands out the object held in the record, not a new one, so unrelated changes in the state
  // don't redraw the tag.
  const bids = useViewer(({ arquivos }) => {
    const record = arquivos[path]
    return record?.state === 'pronto' ? record.entry.bids : null
  })
  // Until the record is pronto, bids is null and the path alone has to tell the modality. The tag
  // can therefore appear or change once the header has been read.
  const modality = detectarModalidade(path, bids)
  if (!modality) return null
  const modalidade = t(`visualizador.modalidade.${modality}`)
  return (
    <Tag variant="mod" title={t('visualizador.modalidade_reconhecida', { modalidade })}>
      {MODALITY_LABEL[modality]}
    </Tag>
  )
}

function Models({ docs, active }: { docs: OpenDocument[]; active: OpenDocument | undefined }) {
  const arquivos = useViewer((state) => state.arquivos)
  // Building the list inside a selector would yield a new array with each reading. Here it keeps
  // its identity until the documents or the records change.
  const documentos = useMemo(
    () =>
      docs.map(({ path, kind, name }) => {
        const record = arquivos[path]
        // Null stands both for a record not yet read and for one in another state.
        return { path, kind, name, bids: record?.state === 'pronto' ? record.entry.bids : null }
      }),
    [docs, arquivos],
  )
  return <AplicarIA documentos={documentos} ativoPath={active?.path} />
}

function CloseAll() {
  const { t, tn } = useI18n()
  const [asking, setAsking] = useState(false)
  // Decides whether to ask and supplies the number for the plural form in the question.
  const open = useStore((state) => state.openDocs.length)
  // Reached from the dialog or straight from the button. Three documents without unsaved work
  // bring up the dialog first, whereas a single one, or any unsaved work, leads directly here.
  const closeAll = () => {
    setAsking(false)
    // The paths are read at this moment, so documents opened or closed while the dialog stood open
    // are taken into account.
    closeDocuments(openPaths())
  }
  // Unsaved work brings a question of its own; one is enough.
  const ask = () => (open > 1 && !isUnsaved(openPaths()) ? setAsking(true) : closeAll())
  return (
    <>
      <Button size="sm" variant="subtle" title={t('visualizador.fechar_todas.titulo')} onClick={ask}>
        {t('visualizador.acao.fechar_todos')}
      </Button>
      <ConfirmDialog
        open={asking}
        danger
        title={t('visualizador.fechar_todas.titulo')}
        message={tn('visualizador.fechar_todas.mensagem', open)}
        confirmLabel={t('visualizador.acao.fechar_todos')}
        onConfirm={closeAll}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}

function Shortcuts() {
  const { t } = useI18n()
  // Shows Ctrl until appInfo has arrived, then the sign for the platform. This is text only, and
  // no key is handled here.
  const key = useStore(({ appInfo }) => (appInfo?.platform === 'darwin' ? '⌘' : 'Ctrl'))
  return (
    <span className="shortcuts faint" title={t('visualizador.atalhos.dica')}>
      {key}+W {t('visualizador.atalhos.fechar')} · {key}+Tab {t('visualizador.atalhos.alternar')}
    </span>
  )
}
