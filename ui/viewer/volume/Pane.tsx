import { memo, useCallback } from 'react'
import { useStore } from 'zustand'
import { classes, number, useI18n } from '../../shell'
import {
  AXES,
  descreverViewport,
  orientacaoNaTela,
  type Plane,
  rotuloProjecao,
  sample,
  withStartingTurn,
} from '../kit'
import { useProbe } from '../planes/probe'
import { focusPlane, geometryOf, slabOf, useView, useViewState } from '../planes/view'
import { useGlyphs } from './glyphs/state'
import { mountPane } from './mountPane'
import { useTracts } from './tracts/state'

/** One plane: its picture, and around it what one must know to read it. */
export const Pane = memo(function Pane({ plane }: { plane: Plane }) {
  const view = useView()
  const { t } = useI18n()
  const { label, sliceCount, sliceIndex } = geometryOf(
    view,
    plane,
    useViewState((state) => state.position),
  )
  const focused = useViewState((state) => focusPlane(view, state) === plane)
  const mount = useCallback(
    (element: HTMLElement | null) => (element ? mountPane(view, plane, element) : undefined),
    [view, plane],
  )
  const plano = t(label)
  return (
    // The keys that it takes make it a control, which HTML has no element for.
    <div
      ref={mount}
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: see above
      tabIndex={0}
      className={classes('plane', focused && 'focus')}
      aria-label={t('nifti.pane.aria', { plano, corte: sliceIndex + 1, total: sliceCount })}
    >
      <canvas />
      <span className="name" title={t('nifti.pane.dica', { plano })}>
        {plano}
      </span>
      <Edges plane={plane} />
      <div className="read">
        <Slices plane={plane} />
        <Fibres plane={plane} />
        <span>
          <span className="lying">
            <Caption plane={plane} />
            {' · '}
          </span>
          <Readout plane={plane} />
        </span>
      </div>
    </div>
  )
})

function Edges({ plane }: { plane: Plane }) {
  const view = useView()
  const { t } = useI18n()
  // A text, so that panning and zooming draw nothing again.
  const letters = useStore(view.viewports[plane], ({ viewport }) => {
    const geom = geometryOf(view, plane, view.getState().position)
    const { top, right, bottom, left } = orientacaoNaTela(geom, withStartingTurn(viewport, geom.turn))
    return top + right + bottom + left
  })
  const flipH = useStore(view.viewports[plane], ({ viewport }) => viewport.flipH)
  const flipV = useStore(view.viewports[plane], ({ viewport }) => viewport.flipV)
  return (
    <>
      {['top', 'right', 'bottom', 'left'].map((side, i) => (
        <span key={side} className={`edge ${side}`}>
          {letters[i]}
        </span>
      ))}
      {(flipH || flipV) && (
        <span className="mirrored">
          ⚠ {t('nifti.pane.espelhada')} {flipH && '↔'}
          {flipV && '↕'}
        </span>
      )}
    </>
  )
}

function Slices({ plane }: { plane: Plane }) {
  const view = useView()
  const { t } = useI18n()
  const text = useViewState((state) => {
    const { sliceIndex, sliceCount, dSlice } = geometryOf(view, plane, state.position)
    return (
      rotuloProjecao(state.projection, slabOf(view, plane, state), dSlice) ??
      t('nifti.pane.corte', { atual: sliceIndex + 1, total: sliceCount })
    )
  })
  return <span className="cut">{text}</span>
}

/** What is drawn of the fibres, and whether some are left out. */
function Fibres({ plane }: { plane: Plane }) {
  const { t } = useI18n()
  const glyphs = useGlyphs(({ drawn }) => drawn[plane])
  const tracts = useTracts(({ drawn }) => drawn[plane])
  const mm = useTracts(({ layer }) => number(layer?.espessuraMm, 1))
  const texts = [
    glyphs?.count &&
      t(glyphs.step > 1 ? 'nifti.glifos.rodape_truncado' : 'nifti.glifos.rodape', {
        n: number(glyphs.count),
        passo: number(glyphs.step),
      }),
    tracts?.count &&
      t(tracts.step > 1 ? 'nifti.tratos.rodape_truncado' : 'nifti.tratos.rodape', {
        n: number(tracts.count),
        mm,
        passo: number(tracts.step),
        ms: number(tracts.ms, 1),
      }),
  ].filter(Boolean)
  return (
    texts.length > 0 && (
      <span className="fibres">
        {texts.map((text) => (
          <span key={text} className="cut">
            {text}
          </span>
        ))}
      </span>
    )
  )
}

function Caption({ plane }: { plane: Plane }) {
  return useStore(useView().viewports[plane], ({ viewport }) => descreverViewport(viewport))
}

/** The value under the pointer. A projection shows others there, so then it says whose it is. */
function Readout({ plane }: { plane: Plane }) {
  const { t } = useI18n()
  const { voxel, value } = useProbe()
  const isSlice = useViewState(({ projection }) => projection === 'fatia')
  const valor = sample(value)
  return isSlice ? valor : t('nifti.pane.valor_no_corte', { corte: voxel[AXES[plane].slice] + 1, valor })
}
