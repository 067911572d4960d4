import { type ReactNode, useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { Alert, Button, fileSize, IconButton, number, useI18n, useStore as useShell } from '../../shell'
import { Choice, length } from '../kit'
import { useView, useViewState } from '../planes/view'
import { mililitros } from './algorithms/statistics'
import { chooseTool } from './chooseTool'
import { criarMascaraVazia, gravarSegmentacao } from './files'
import { ToolForm } from './forms/ToolForm'
import { listenToUndo } from './keys'
import { SegmentList } from './SegmentList'
import { activeSegment, editorOf, isBusy, refusedSegments, useEditor } from './state'
import { AJUDA_FERRAMENTA, DRAWING, FERRAMENTAS, ROTULO_FERRAMENTA } from './tools'
import { desfazer, refazer, TETO_HISTORICO } from './undo'
import './editor.css'

/** The segments of the mask and the tools that change them. */
export function SegmentEditor() {
  const view = useView()
  const { t } = useI18n()
  const hasMask = useEditor((state) => state.estado !== null)
  const inUse = useViewState((state) => state.inUse)
  useEffect(() => (inUse && hasMask ? listenToUndo(view) : undefined), [view, inUse, hasMask])
  if (!hasMask) return <NoMask />
  return (
    <>
      <section>
        <div className="section-head">
          <h3>{t('segmentacao.painel.titulo')}</h3>
          <span className="spacer" />
          <span className="small faint">{view.volume.dims.join('×')}</span>
        </div>
      </section>
      <Notices />
      <SegmentList />
      <Tools />
      <History />
      <Save />
    </>
  )
}

function NoMask() {
  const view = useView()
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('segmentacao.painel.titulo')}</h3>
      <p className="small dim">{t('segmentacao.painel.sem_mascara')}</p>
      <Button
        variant="primary"
        title={t('segmentacao.painel.criar_dica')}
        disabled={useEditor(isBusy)}
        onClick={() => criarMascaraVazia(view)}
      >
        {t('segmentacao.painel.criar')}
      </Button>
      <p className="small faint">{t('segmentacao.painel.criar_dica')}</p>
    </section>
  )
}

/** What is going on, and what came of it. */
function Notices() {
  const view = useView()
  const { t } = useI18n()
  const store = editorOf(view)
  const running = useEditor((state) => state.ocupadoLocal)
  const warning = useEditor((state) => state.aviso)
  const result = useEditor((state) => state.resultado)
  return (
    <div className="notices" role="status">
      {running && (
        <Alert title={t('segmentacao.painel.processando', { operacao: t(ROTULO_FERRAMENTA[running]) })}>
          {t('segmentacao.painel.processando_dica')}
        </Alert>
      )}
      {warning && (
        <Notice kind="warning" onClose={() => store.setState({ aviso: null })}>
          {warning}
        </Notice>
      )}
      {result && (
        <Notice kind="success" onClose={() => store.setState({ resultado: null })}>
          {result}
        </Notice>
      )}
    </div>
  )
}

interface NoticeProps {
  kind: 'warning' | 'success'
  onClose(): void
  children: ReactNode
}

function Notice({ kind, onClose, children }: NoticeProps) {
  const { t } = useI18n()
  return (
    <Alert
      kind={kind}
      action={
        <IconButton size="sm" title={t('acao.fechar')} onClick={onClose}>
          ✕
        </IconButton>
      }
    >
      {children}
    </Alert>
  )
}

function Tools() {
  const view = useView()
  const { t } = useI18n()
  const chosen = useEditor((state) => state.ferramenta)
  const busy = useEditor(isBusy)
  const segment = useEditor(activeSegment)
  const isProjection = useViewState((state) => state.projection !== 'fatia')
  return (
    <section>
      <h3>{t('segmentacao.ferramenta.titulo')}</h3>
      <fieldset className="toolbox" aria-label={t('segmentacao.ferramenta.aria')}>
        {FERRAMENTAS.map((tool) => (
          <Choice
            key={tool}
            chosen={tool === chosen}
            title={t(AJUDA_FERRAMENTA[tool])}
            disabled={busy}
            onClick={() => chooseTool(view, tool)}
          >
            {t(ROTULO_FERRAMENTA[tool])}
          </Choice>
        ))}
      </fieldset>
      <p className="small dim">{t(AJUDA_FERRAMENTA[chosen])}</p>
      {chosen !== 'nenhuma' && segment?.bloqueado !== false && (
        <Alert kind="warning">
          {t(segment ? 'segmentacao.aviso.travado' : 'segmentacao.aviso.sem_segmento')}
        </Alert>
      )}
      {isProjection && DRAWING.includes(chosen) && (
        <Alert kind="warning">{t('segmentacao.aviso.projecao')}</Alert>
      )}
      <ToolForm />
    </section>
  )
}

function History() {
  const view = useView()
  const { t, tn } = useI18n()
  const { passos, bytes, podeRefazer } = useEditor((state) => state.historico)
  const busy = useEditor(isBusy)
  const key = useShell(({ appInfo }) => (appInfo?.platform === 'darwin' ? '⌘' : 'Ctrl'))
  const mean = bytes / passos
  const room = mean > 0 && Math.max(0, Math.floor((TETO_HISTORICO - bytes) / mean))
  const parts = [
    tn('segmentacao.historico.passos', passos),
    room !== false && t('segmentacao.historico.cabem', { n: number(room) }),
    t('segmentacao.historico.memoria', { usado: fileSize(bytes), teto: fileSize(TETO_HISTORICO) }),
  ]
  return (
    <section>
      <h3>{t('segmentacao.historico.titulo')}</h3>
      <div className="buttons">
        <Button size="sm" disabled={busy || !passos} onClick={() => desfazer(view)}>
          {t('segmentacao.historico.desfazer')} <span className="faint">{key}+Z</span>
        </Button>
        <Button size="sm" disabled={busy || !podeRefazer} onClick={() => refazer(view)}>
          {t('segmentacao.historico.refazer')} <span className="faint">⇧+{key}+Z</span>
        </Button>
      </div>
      <p className="small faint">
        {passos ? parts.filter(Boolean).join(' · ') : t('segmentacao.historico.vazio')}
      </p>
    </section>
  )
}

function Save() {
  const view = useView()
  const { t, tn } = useI18n()
  const all = useEditor((state) => state.estatisticas)
  const refused = useEditor(useShallow(refusedSegments))
  const statistics = all.filter(({ id }) => !refused.includes(id))
  const { dims, pixDims } = useEditor((state) => state.estado!)
  const saving = useEditor((state) => state.isSaving)
  const busy = useEditor(isBusy)
  // Beside a review, whose record tells more than the mask alone.
  const isSecond = useEditor((state) => !!state.revisao?.modelo)
  const voxels = statistics.reduce((sum, label) => sum + label.voxels, 0)
  const total = { voxels: tn('mascara.voxels', voxels), volume: length(mililitros(voxels, pixDims), 2) }
  const geometry = { dims: dims.join('×'), pix: pixDims.map((size) => length(size, 2)).join('×') }
  const size = t('segmentacao.gravar.tamanho', { tamanho: fileSize(dims[0] * dims[1] * dims[2]) })
  return (
    <section>
      <div className="section-head">
        <h3>{t('segmentacao.gravar.titulo')}</h3>
        <span className="spacer" />
        {voxels > 0 && (
          <span className="small dim">
            {tn('segmentacao.gravar.resumo', statistics.length)} · {t('segmentacao.gravar.total', total)}
          </span>
        )}
      </div>
      <p className="small faint">
        {voxels === 0 && (
          <>
            {t('segmentacao.gravar.vazio')}
            <br />
          </>
        )}
        {size} · {t('segmentacao.gravar.geometria', geometry)}
        <br />
        {t('segmentacao.gravar.aviso_ocultos')}
      </p>
      <Button
        variant={isSecond ? 'default' : 'primary'}
        loading={saving}
        disabled={busy || voxels === 0}
        onClick={() => gravarSegmentacao(view)}
      >
        {t('segmentacao.gravar.acao')}
      </Button>
    </section>
  )
}
