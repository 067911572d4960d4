/*
 * Stands in for a document whose format has to be converted before it can be viewed, and explains
 * which readers exist for which formats. The card holds no conversion state of its own: the parent
 * passes in the phase, and the buttons only report back through callbacks, so progress, failure
 * and retry all follow from that one prop. While a conversion runs, a bar swings on a timer of its
 * own, since no measured progress arrives here. The readers' dialog is separate and is opened by
 * the parent, which also owns its open flag.
 */
import { useEffect, useState } from 'react'
import type { FileEntry } from '../../shared/workspace'
import {
  Alert,
  Button,
  fileSize,
  Icon,
  Modal,
  type OpenDocument,
  openSettings,
  ProgressBar,
  Scroll,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { showInFolder } from './actions'
import { formatoDeOrigem, leitoresPorFormato, type Phase } from './conversion'
import { rotuloDoTipo } from './document'

interface CartaoConversaoProps {
  doc: OpenDocument
  /**
   * Null when no entry could be read; the size and the BIDS subject are then left out and the rest
   * of the card still works.
   */
  arquivo: FileEntry | null
  fase: Phase
  /**
   * Guards the animated bar alone: a card kept alive behind another tab still renders, but runs no
   * interval.
   */
  displayed: boolean
  onConverter(): void
  onSaibaMais(): void
  onAbrirAssimMesmo(): void
}

/** Stands before a file that only an R reader can open: nothing is converted unasked. */
export function CartaoConversao({
  doc,
  arquivo,
  fase,
  displayed,
  onConverter,
  onSaibaMais,
  onAbrirAssimMesmo,
}: CartaoConversaoProps) {
  const { t } = useI18n()
  // As long as rInfo is absent this is false too, so the warning also shows before R has been
  // looked up. It decides only that warning, and the convert button stays usable either way.
  const hasR = useStore(({ rInfo }) => rInfo?.available === true)
  const formato = formatoDeOrigem(doc.path, arquivo)
  // Puts the button into its loading state and hides the warning about R, which would only
  // distract from a conversion already under way.
  const converting = fase.state === 'convertendo'
  // TypeScript narrows fase through this constant, which is what lets the alert below read
  // fase.reason. That works only while fase is never reassigned. The same flag turns the convert
  // button into a retry and adds the button for opening the file unconverted.
  const failed = fase.state === 'erro'
  return (
    <Scroll className="conversion">
      <div>
        <div className="section-head">
          <Icon>🔁</Icon>
          <h2>{t('visualizador.conversao.titulo')}</h2>
        </div>
        <p>
          <b>{doc.name}</b> {t('visualizador.conversao.esta_no_formato')}{' '}
          <span className="mono">{formato}</span>
          {arquivo && ` (${fileSize(arquivo.size)})`}. {t('visualizador.conversao.explicacao')}
        </p>
        <div className="marks">
          <Tag title={t('visualizador.conversao.tipo_dica')}>{rotuloDoTipo(doc.kind)}</Tag>
          <Tag title={t('visualizador.conversao.formato_origem')}>{formato}</Tag>
          {arquivo?.bids?.sub && (
            <Tag title={t('visualizador.conversao.sujeito_bids')}>sub-{arquivo.bids.sub}</Tag>
          )}
        </div>
        {converting && (
          <div role="status">
            {displayed && <ActivityBar />}
            <p className="small dim">{t('visualizador.conversao.progresso')}</p>
          </div>
        )}
        {failed && (
          <Alert kind="error" title={t('visualizador.conversao.erro_titulo')}>
            {fase.reason}
          </Alert>
        )}
        {!hasR && !converting && (
          <Alert
            kind="warning"
            title={t('visualizador.conversao.sem_r_titulo')}
            action={
              <Button size="sm" onClick={() => openSettings('r')}>
                {t('visualizador.conversao.configurar_r')}
              </Button>
            }
          >
            {t('visualizador.conversao.sem_r_texto')}
          </Alert>
        )}
        <div className="marks">
          <Button
            icon="🔁"
            loading={converting}
            title={t('visualizador.conversao.executar_dica')}
            onClick={onConverter}
          >
            {t(failed ? 'acao.tentar_novamente' : 'visualizador.conversao.converter_agora')}
          </Button>
          <Button icon="❓" title={t('visualizador.conversao.saiba_mais_dica')} onClick={onSaibaMais}>
            {t('visualizador.conversao.saiba_mais')}
          </Button>
          {failed && (
            <Button icon="⚠️" title={t('visualizador.conversao.abrir_assim_dica')} onClick={onAbrirAssimMesmo}>
              {t('visualizador.conversao.abrir_assim')}
            </Button>
          )}
          <Button
            icon="📁"
            title={t('visualizador.acao.mostrar_pasta_dica')}
            onClick={() => showInFolder(doc.path)}
          >
            {t('visualizador.acao.mostrar_pasta')}
          </Button>
        </div>
      </div>
    </Scroll>
  )
}

/**
 * Time between two steps of the bar. A full swing takes ten steps, so 4.2 seconds.
 */
const PULSO_CONVERSAO_MS = 420

/** Swings back and forth: it says that work goes on, not how much is done. */
function ActivityBar() {
  const { t } = useI18n()
  const [pulse, setPulse] = useState(0)
  useEffect(() => {
    // The updater form reads the latest count, so the effect needs no dependencies and the
    // interval isn't restarted with each step.
    const timer = setInterval(() => setPulse((count) => count + 1), PULSO_CONVERSAO_MS)
    // Without this the interval would go on setting state after the bar has gone.
    return () => clearInterval(timer)
  }, [])
  // A cosine wave between 12 and 88, so the bar never looks empty or finished. Pulse 0 gives 12 +
  // 76 × 0 = 12, pulse 5 gives 12 + 76 × 1 = 88, and pulse 10 is back at 12. It slows down near
  // both ends.
  const value = 12 + 76 * (0.5 - 0.5 * Math.cos((pulse * Math.PI) / 5))
  return <ProgressBar thin value={value} label={t('visualizador.conversao.progresso')} />
}

interface ModalLeitoresProps {
  open: boolean
  formato: string
  onClose(): void
}

/** What reads which format. */
export function ModalLeitores({ open, formato, onClose }: ModalLeitoresProps) {
  const { t } = useI18n()
  // Has to stay below the hook call, as hooks must run in the same order in each render.
  if (!open) return null
  const packages = () => {
    // The dialog goes first, so that it doesn't stay open over the settings.
    onClose()
    openSettings('pacotes')
  }
  // Each table row is keyed by its formats text, so two entries of leitoresPorFormato must not
  // share the same one.
  return (
    <Modal
      open
      width="wide"
      title={t('visualizador.leitores.titulo')}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={packages}>
            {t('visualizador.leitores.ver_pacotes')}
          </Button>
          <Button variant="primary" onClick={onClose}>
            {t('visualizador.leitores.entendi')}
          </Button>
        </>
      }
    >
      <div className="readers">
        <p>{t('visualizador.leitores.explicacao')}</p>
        <p>
          {t('visualizador.leitores.formato_antes')} <span className="mono">{formato}</span>.{' '}
          {t('visualizador.leitores.formato_depois')}
        </p>
        <table>
          <thead>
            <tr>
              <th>{t('visualizador.leitores.col_formato')}</th>
              <th>{t('visualizador.leitores.col_leitor')}</th>
              <th>{t('visualizador.leitores.col_observacao')}</th>
            </tr>
          </thead>
          <tbody>
            {leitoresPorFormato().map(({ formats, pacotes, nota }) => (
              <tr key={formats}>
                <td className="mono">{formats}</td>
                <td>{pacotes}</td>
                <td>{nota}</td>
              </tr>
            ))}
          </tbody>
        </table>
        <Alert quiet title={t('visualizador.leitores.cache_titulo')}>
          {t('visualizador.leitores.cache_texto')}
        </Alert>
      </div>
    </Modal>
  )
}
