import { type KeyboardEvent, useCallback, useState } from 'react'
import { Alert, Button, classes, Empty, Loading, openLab, sci, useI18n } from '../../shell'
import { descreverViewport, type Letters, lettersOf, orientacaoNaTela, sample, useWheel } from '../kit'
import { Convert } from './Convert'
import { createHand, type Hand } from './hand'
import { aoTeclar } from './keys'
import { Readout, useDicom, useDicomState, useLive } from './live'
import { inColour } from './measures'
import { stepInstance } from './moves'
import { paintPane } from './paint'
import { type DicomState, instanceOf, type PaneId, seriesOf, windowOf } from './state'
import './pane.css'

/** One image of a series with what was measured on it. */
export function DicomPane({ pane }: { pane: PaneId }) {
  const { t, idioma } = useI18n()
  const dicom = useDicom()
  const [hand] = useState(() => createHand(dicom, pane))
  const ferramenta = useDicomState((state) => state.ferramenta)
  const blocked = useDicomState((state) => !state[pane].shown)
  const covered = useDicomState((state) => coverOf(state, pane) !== null)
  const loading = useDicomState((state) => state[pane].frameLoading)
  const active = useDicomState((state) => state.comparando && state.paneAtivo === pane)
  const letter = pane.toUpperCase()

  // Measurements are written in the screen's language.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const canvas = useCallback(
    (element: HTMLCanvasElement | null) => {
      if (element) return paintPane(element, dicom, pane, hand)
    },
    [dicom, pane, hand, idioma],
  )
  const wheel = useWheel((event) => {
    event.preventDefault()
    if (event.deltaY === 0) return
    if (event.ctrlKey || event.metaKey) dicom.zoomRoda(pane, event)
    else dicom.change(stepInstance, pane, event.deltaY > 0 ? 1 : -1)
  })
  /** Where the image doesn't say how the body lies in it, its edges say nothing. */
  const sideAt = (side: keyof Letters) => (state: DicomState) => {
    const sides = state[pane].shown?.frame.sides
    const { viewport } = dicom.viewportOf(pane).getState()
    return sides ? orientacaoNaTela(lettersOf(sides.right, sides.bottom), viewport)[side] : ''
  }
  const label = useLive<HTMLElement>((element) => {
    const { instanceIndex } = dicom.store.getState()[pane]
    const total = seriesOf(dicom.store.getState(), pane)?.instances.length ?? 0
    element.ariaLabel = t('dicom.painel.aria', { painel: letter, indice: instanceIndex + 1, total })
  })
  const ref = useCallback(
    (element: HTMLElement | null) => {
      const ends = [wheel(element), label(element)]
      return () => {
        for (const end of ends) end?.()
      }
    },
    [wheel, label],
  )
  const press = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.target !== event.currentTarget) return
    if (aoTeclar(dicom, pane, event)) event.preventDefault()
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form's fields
    <div
      ref={ref}
      className={classes(
        'pane',
        active && 'active',
        !blocked && (ferramenta === 'nenhuma' ? 'grab' : 'measure'),
      )}
      role="group"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: its keys move through the series
      tabIndex={0}
      onFocus={() => dicom.store.setState({ paneAtivo: pane })}
      onKeyDown={press}
      onMouseDown={(event) => event.target === event.currentTarget.firstChild && hand.press(event)}
      onMouseMove={hand.move}
      onMouseLeave={hand.leave}
      onContextMenu={(event) => event.preventDefault()}
    >
      <canvas ref={canvas} />
      <Readout className="name" text={(state) => nameOf(state, pane, t('dicom.painel.sem_serie'))} />
      {SIDES.map((side) => (
        <Readout key={side} className={`edge ${side}`} text={sideAt(side)} />
      ))}
      <div className="notices">
        <Warnings pane={pane} />
        {loading && !blocked && <span className="tag">{t('dicom.painel.carregando')}</span>}
      </div>
      {!blocked && !covered && <Values pane={pane} hand={hand} />}
      {ferramenta === 'angulo' && <AngleHint hand={hand} />}
      {covered ? (
        <div className="cover">
          <Cover pane={pane} />
        </div>
      ) : (
        blocked && loading && <Loading text={t('dicom.painel.decodificando')} />
      )}
    </div>
  )
}

const SIDES = ['top', 'right', 'bottom', 'left'] as const satisfies (keyof Letters)[]

function nameOf(state: DicomState, pane: PaneId, none: string): string {
  const series = seriesOf(state, pane)
  const name = series ? `${series.modality} · ${series.seriesDescription}` : none
  return state.comparando ? `${pane.toUpperCase()} · ${name}` : name
}

/** What is displayed, its value under the pointer, and how it is displayed. */
function Values({ pane, hand }: { pane: PaneId; hand: Hand }) {
  const { t } = useI18n()
  const dicom = useDicom()
  const image = (state: DicomState) => {
    const { shown } = state[pane]
    if (!shown) return ''
    const { series, instanceIndex, frame } = shown
    const { frameIndex, frameCount, width, height } = frame
    const parts = [`${instanceIndex + 1}/${series.instances.length}`]
    if (frameCount > 1) parts.push(t('dicom.quadro.painel', { indice: frameIndex + 1, total: frameCount }))
    parts.push(`${width}×${height}`)
    const probe = hand.probe()
    if (probe) parts.push(`(${probe.x}, ${probe.y}) = ${sample(probe.value)}`)
    return parts.join(' · ')
  }
  const display = (state: DicomState) => {
    const win = windowOf(state, pane)
    const lying = descreverViewport(dicom.viewportOf(pane).getState().viewport)
    if (!win) return lying
    return `${lying} · ${t('dicom.janela.resumo', { centro: sci(win.center), largura: sci(win.width) })}`
  }
  return (
    <div className="read">
      <Readout text={image} also={hand.store} />
      <Readout text={display} />
    </div>
  )
}

/** Says what would mislead: values that are not the original ones, and a picture that is turned or mirrored. */
function Warnings({ pane }: { pane: PaneId }) {
  const { t } = useI18n()
  const dicom = useDicom()
  const warnings = (state: DicomState) => {
    const { rotation, flipH, flipV } = dicom.viewportOf(pane).getState().viewport
    const { frame, instance } = state[pane].shown ?? {}
    return [
      frame?.lossyWarning,
      instance && inColour(instance) && t('dicom.painel.cores_em_cinza'),
      rotation !== 0 && t('dicom.painel.girada', { graus: rotation }),
      flipH && t('dicom.painel.espelhada_h'),
      flipV && t('dicom.painel.espelhada_v'),
    ].filter(Boolean)
  }
  const ref = useLive<HTMLSpanElement>((element) => {
    const state = dicom.store.getState()
    const text = state[pane].shown ? warnings(state).join(' · ') : ''
    element.hidden = text === ''
    element.textContent = `⚠ ${text}`
    const { rotation, flipH, flipV } = dicom.viewportOf(pane).getState().viewport
    element.title = rotation !== 0 || flipH || flipV ? t('dicom.painel.transformada_aviso') : ''
  })
  return <span ref={ref} className="tag warn" hidden />
}

function AngleHint({ hand }: { hand: Hand }) {
  const { t } = useI18n()
  const ref = useLive<HTMLSpanElement>((element) => {
    const { length } = hand.store.getState().points
    element.hidden = length === 0
    element.textContent = t(length === 1 ? 'dicom.angulo.clique_vertice' : 'dicom.angulo.clique_extremidade')
  }, hand.store)
  return <span ref={ref} className="tag hint" hidden />
}

/** Why there is nothing to see: an image that can't be shown, one that failed, or none. */
function coverOf(state: DicomState, pane: PaneId): 'comprimida' | 'erro' | 'vazio' | null {
  const instance = instanceOf(state, pane)
  if (!instance) return 'vazio'
  if (!instance.supported) return 'comprimida'
  return state[pane].frameError ? 'erro' : null
}

function Cover({ pane }: { pane: PaneId }) {
  const { t } = useI18n()
  const kind = useDicomState((state) => coverOf(state, pane))
  const instance = useDicomState((state) => instanceOf(state, pane))
  const reason = useDicomState((state) => state[pane].frameError?.reason)
  if (!instance)
    return (
      <Empty icon="🩻" title={t('dicom.painel.vazio')}>
        {t('dicom.painel.vazio_texto')}
      </Empty>
    )
  const { filePath, unsupportedReason } = instance
  if (kind === 'erro')
    return (
      <Alert kind="error" title={t('dicom.erro.decodificar')}>
        <p>{reason}</p>
        <Button size="sm" icon="📈" onClick={() => openLab({ files: [filePath] })}>
          {t('dicom.acao.analisar_r')}
        </Button>
      </Alert>
    )
  return (
    <Alert kind="warning" title={t('dicom.comprimida.titulo')}>
      <p>{unsupportedReason ?? t('dicom.comprimida.motivo')}</p>
      <p>{t('dicom.comprimida.explicacao')}</p>
      <Convert path={filePath}>
        <Button size="sm" icon="📈" onClick={() => openLab({ files: [filePath] })}>
          {t('dicom.acao.analisar_r')}
        </Button>
      </Convert>
    </Alert>
  )
}
