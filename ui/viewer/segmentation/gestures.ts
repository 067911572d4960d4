import type { Triple } from '../../../shared/imaging'
import { number, t } from '../../shell'
import { type Plane, sample } from '../kit'
import { perView, type VolumeView } from '../planes/view'
import type { Behind } from './algorithms/behind'
import { type ClickSegmentResult, cliqueParaSegmentar } from './algorithms/click'
import { rotulosBloqueados } from './algorithms/labels'
import { piecesOf } from './algorithms/pieces'
import { pintarCapsula } from './algorithms/stroke'
import { calcularContorno, drawScribble } from './contour'
import type { SegmentEditorControls } from './controls'
import { withLesions } from './review/proposal'
import { orPutBack } from './runTool'
import { activeSegment, behindSegment, editorOf, hasTarget, innerSegments, showPreview } from './state'
import { DRAWING, ROTULO_FERRAMENTA, type Tool } from './tools'
import { abrirPasso, desfazer, fecharPasso, isOpen, publicar, refazer, type Step } from './undo'

/** What is done between a press and its release. */
interface Gesture {
  ferramenta: Tool
  /** Null for what changes no label. */
  step: Step | null
  /** Of the eraser: what appears where it takes the segment away. */
  behind?: Behind
  /** Of a click, which acts once however far the pointer is dragged. */
  clicked?: 'locked' | ClickSegmentResult
}

/** The drawing tools, as the planes use them. */
export const controlsOf = perView((view): SegmentEditorControls => {
  const store = editorOf(view)
  let gesture: Gesture | null = null

  return {
    iniciarGesto() {
      gesture = null
      const state = store.getState()
      const { ferramenta, ocupadoLocal, scribbled, estado, segmentoAtivo } = state
      if (ocupadoLocal) return
      if (ferramenta === 'contorno') {
        if (scribbled) showPreview(view, { contorno: null })
        gesture = { ferramenta, step: null }
        return
      }
      orPutBack(view, () => {
        const behind = estado && ferramenta === 'borracha' ? behindSegment(state, segmentoAtivo) : undefined
        gesture = { ferramenta, step: abrirPasso(view, ROTULO_FERRAMENTA[ferramenta]), behind }
      })
    },

    traco(de, ate, plano) {
      const current = gesture
      if (!current || store.getState().ocupadoLocal) return
      orPutBack(view, () => {
        if (current.ferramenta === 'contorno') drawScribble(view, de, ate, plano)
        // Another step has begun since: what is drawn now could not be taken back.
        else if (!isOpen(view, current.step)) gesture = null
        else if (current.ferramenta === 'clique') current.clicked ??= click(view, ate, plano)
        else paint(view, de, ate, plano, current.behind)
      })
    },

    concluirGesto() {
      const ended = gesture
      gesture = null
      if (!ended) return
      if (ended.ferramenta === 'contorno') return calcularContorno(view)
      orPutBack(view, () => {
        const changed = fecharPasso(view, ended.step)
        if (ended.clicked) tellClick(view, ended.clicked, changed)
      })
    },

    desfazer: () => desfazer(view),
    refazer: () => refazer(view),
    desenhaSobreAImagem: () => DRAWING.includes(store.getState().ferramenta),
  }
})

function paint(view: VolumeView, de: Triple, ate: Triple, plano: Plane, behind?: Behind) {
  const state = editorOf(view).getState()
  const { estado, segmentoAtivo, parametros } = state
  if (!estado || !hasTarget(state)) return
  const { rotulos, dims, pixDims, segmentos } = estado
  const locked = rotulosBloqueados(segmentos)
  const inner = innerSegments(state, segmentoAtivo)
  const apagar = !!behind
  // What lies inside is the segment's, too: it goes with it, and stays what it is.
  for (const id of apagar ? [segmentoAtivo, ...inner] : [segmentoAtivo]) {
    pintarCapsula(rotulos, dims, pixDims, de, ate, parametros.raioMm, id, {
      apagar,
      behind,
      plano: parametros.esfera3D ? null : plano,
      bloqueados: apagar ? locked : [...locked, ...inner],
    })
  }
  publicar(view)
}

/** Answers nothing without a segment: then the click isn't used up. */
function click(view: VolumeView, ate: Triple, plano: Plane): Gesture['clicked'] {
  const state = editorOf(view).getState()
  const { estado, segmentoAtivo, parametros, modoClique } = state
  if (!estado || !activeSegment(state)) return undefined
  if (!hasTarget(state)) return 'locked'
  const { rotulos, dims, pixDims, segmentos } = estado
  const { data } = view.getState().frame
  const { min, max } = view.volume.stats
  const [, ...lesions] = withLesions(segmentos, segmentoAtivo)
  const result = cliqueParaSegmentar(data, rotulos, dims, pixDims, ate, segmentoAtivo, {
    raioMm: parametros.raioClique,
    modo: modoClique,
    tolerancia: parametros.toleranciaClique,
    conectividade: parametros.conectClique,
    plano: parametros.cliqueSoCorte ? plano : null,
    bloqueados: rotulosBloqueados(segmentos),
    inner: innerSegments(state, segmentoAtivo),
    behind: behindSegment(state, segmentoAtivo),
    pieces: piecesOf(rotulos, dims, segmentoAtivo, lesions),
    span: max - min,
  })
  publicar(view)
  return result
}

function tellClick(view: VolumeView, clicked: NonNullable<Gesture['clicked']>, changed: boolean) {
  const store = editorOf(view)
  if (clicked === 'locked') return store.setState({ aviso: t('segmentacao.aviso.travado') })
  const { alterados, faixa } = clicked
  store.setState({
    resultado: changed
      ? t('ferramentas.clique.resultado', {
          voxels: number(alterados),
          inf: sample(faixa.inf),
          sup: sample(faixa.sup),
        })
      : t('ferramentas.clique.sem_mudanca'),
  })
}
