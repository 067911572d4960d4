/*
 * Shows the plots that R has drawn and, on request, one of them enlarged in a dialog. The list
 * comes from the playground store, while the enlarged plot is local state of Plots, which gives
 * each Plot a callback to set it. Both views load the picture from its file by way of
 * `urlDeArquivo` and can show that file in its folder.
 */
import { useState } from 'react'
import {
  Button,
  dateTime,
  Empty,
  IconButton,
  Modal,
  Scroll,
  showInFolder,
  urlDeArquivo,
  useI18n,
} from '../shell'
import { clearPlots } from './gallery'
import { type PlaygroundPlot, usePlayground } from './state'

/** What R has drawn, the newest first. */
export function Plots() {
  const { t, tn } = useI18n()
  const plots = usePlayground((state) => state.plots)
  // Holds the plot itself and not its position, so a new plot arriving does not change which one
  // is enlarged. Null means that the dialog is closed.
  const [enlarged, setEnlarged] = useState<PlaygroundPlot | null>(null)
  if (plots.length === 0)
    return (
      <Empty icon="📉" title={t('playground.galeria.vazia.titulo')}>
        {t('playground.galeria.vazia.texto_inicio')} <span className="mono">pg_mostrar()</span>,{' '}
        <span className="mono">plot()</span> {t('playground.galeria.vazia.texto_fim')}
      </Empty>
    )
  // `toReversed` copies the array, which leaves the order in the store alone: plots stored as 1,
  // 2, 3 appear as 3, 2, 1. With the id as key, the images already shown are kept when a new one
  // goes on top.
  return (
    <>
      <div className="toolbar thin">
        {tn('playground.galeria.gerados', plots.length)}
        <span className="spacer" />
        <Button size="sm" variant="subtle" onClick={clearPlots}>
          {t('playground.galeria.limpar')}
        </Button>
      </div>
      <Scroll className="scroll">
        {plots.toReversed().map((plot) => (
          <Plot key={plot.id} plot={plot} onEnlarge={() => setEnlarged(plot)} />
        ))}
      </Scroll>
      {enlarged && <Enlarged plot={enlarged} onClose={() => setEnlarged(null)} />}
    </>
  )
}

function Plot({
  plot: { caminho, comando, quando },
  onEnlarge,
}: {
  /**
   * Its `quando` must be text that Date can parse: it goes unchanged into the `dateTime` attribute
   * and is also turned into the short time shown.
   */
  plot: PlaygroundPlot
  onEnlarge: () => void
}) {
  const { t, local } = useI18n()
  return (
    <article className="plot">
      <header>
        <span className="mono cut" title={comando}>
          {comando}
        </span>
        <time className="small faint" dateTime={quando} title={dateTime(quando)}>
          {new Date(quando).toLocaleTimeString(local, { timeStyle: 'short' })}
        </time>
        <IconButton
          size="sm"
          title={t('playground.galeria.mostrar_pasta.dica')}
          onClick={() => showInFolder(caminho, 'playground.toast.pasta_erro')}
        >
          📂
        </IconButton>
      </header>
      <button type="button" className="paper" title={t('playground.galeria.ampliar')} onClick={onEnlarge}>
        <img src={urlDeArquivo(caminho)} alt={t('playground.galeria.alt', { comando })} />
      </button>
    </article>
  )
}

/**
 * The command stands in a `pre`, which keeps its line breaks, whereas the gallery has it on a
 * single cut line with the full text in the tooltip.
 */
function Enlarged({ plot: { caminho, comando }, onClose }: { plot: PlaygroundPlot; onClose: () => void }) {
  const { t } = useI18n()
  return (
    <Modal
      open
      width="wide"
      title={t('playground.grafico.titulo')}
      onClose={onClose}
      footer={
        <>
          <Button icon="📂" onClick={() => showInFolder(caminho, 'playground.toast.pasta_erro')}>
            {t('playground.acao.mostrar_pasta')}
          </Button>
          <Button variant="primary" onClick={onClose}>
            {t('acao.fechar')}
          </Button>
        </>
      }
    >
      <img className="enlarged" src={urlDeArquivo(caminho)} alt={t('playground.galeria.alt', { comando })} />
      <pre className="drawn-by">{comando}</pre>
    </Modal>
  )
}
