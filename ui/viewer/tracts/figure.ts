import { withoutEnding } from '../../../shared/files'
import type { Triple } from '../../../shared/imaging'
import { baseName, number, t, useStore } from '../../shell'
import { type Background, type Figure, type FigureSource, pixelRatio, saveFigure, tellReduced } from '../kit'
import { paramsOf, sizeOf } from './drawing'
import { COR_FUNDO, mvpOf, type TractDrawParams } from './frame'
import { letrasDeOrientacao } from './projection'
import { isFiltered } from './regions'
import type { TractState, TractView } from './state'

const BLACK: Triple = [0, 0, 0]
const WHITE: Triple = [1, 1, 1]

/** Saves what is on display, drawn anew as large as the figure needs it. */
export async function capturarVista(view: TractView): Promise<void> {
  const { toast } = useStore.getState()
  if (!view.drawing || !paramsOf(view)) {
    return toast({ kind: 'warning', title: t('tratos.captura.sem_vista') })
  }
  const texts = {
    provenance: 'figura.procedencia.titulo_tratos',
    saved: 'tratos.captura.salvo',
    failed: 'tratos.captura.erro',
  } as const
  await saveFigure(`${withoutEnding(baseName(view.path))}_feixes.png`, () => figureOf(view), texts)
}

function figureOf(view: TractView): Figure {
  const state = view.getState()
  const { panel, magnification } = panelOf(view)
  return {
    ...{ panel, ampliacao: magnification, legenda: legendaDeFiguraDeTratos(view.path, state) },
    ...{ capFundo: state.capFundo, capProcedencia: state.capProcedencia },
    ...{ barraDeEscala: state.capEscala, mostrarOrientacao: state.capOrientacao },
  }
}

/** The picture with its letters and scale; smaller than asked for where the browser can't draw so much. */
function panelOf(view: TractView): { panel: FigureSource; magnification: number } {
  const { capAmpliacao, capFundo, vista } = view.getState()
  const params = paramsOf(view)
  try {
    for (let magnification = capAmpliacao; params && magnification >= 1; magnification--) {
      const canvas = fotografarVista(view, params, capFundo, magnification)
      if (!canvas) continue
      tellReduced('tratos.captura.ampliacao_reduzida', capAmpliacao, magnification)
      const letters = letrasDeOrientacao(mvpOf(params))
      const panel = {
        ...{ canvas, density: magnification },
        rotulo: t(`tratos.vista.${vista ?? 'livre'}`),
        orientacao: letters ?? undefined,
        mmPorPixel: 1 / (params.viewport.zoom * pixelRatio()),
      }
      return { panel, magnification }
    }
  } finally {
    view.request()
  }
  throw new Error(t('tratos.captura.sem_vista'))
}

/** Null when the browser doesn't draw as large. */
function fotografarVista(
  view: TractView,
  params: TractDrawParams,
  fundo: Background,
  magnification: number,
): HTMLCanvasElement | null {
  const copy = document.createElement('canvas')
  ;[copy.width, copy.height] = sizeOf(params, pixelRatio() * magnification)
  const context = copy.getContext('2d', { willReadFrequently: fundo === 'transparente' })
  if (!context) throw new Error(t('tratos.captura.sem_contexto'))
  const isSmooth = view.drawing?.resources.gl.getContextAttributes()?.antialias
  const drawOn = (ground: Triple) => {
    const figure = { ...params, fundo: ground }
    // Where nothing smooths the edges, more pixels do.
    const larger = isSmooth ? null : view.drawing?.photograph(figure, 2 * magnification)
    const drawn = larger ?? view.drawing?.photograph(figure, magnification)
    if (drawn) context.drawImage(drawn, 0, 0, copy.width, copy.height)
    return Boolean(drawn)
  }
  if (fundo !== 'transparente') return drawOn(fundo === 'branco' ? WHITE : COR_FUNDO) ? copy : null
  if (!drawOn(BLACK)) return null
  const onBlack = context.getImageData(0, 0, copy.width, copy.height)
  if (!drawOn(WHITE)) return null
  const onWhite = context.getImageData(0, 0, copy.width, copy.height)
  removeGround(onBlack.data, onWhite.data)
  context.putImageData(onBlack, 0, 0)
  return copy
}

/** What differs between a black and a white ground is the ground: the picture keeps only its own colours. */
function removeGround(onBlack: Uint8ClampedArray, onWhite: Uint8ClampedArray) {
  for (let i = 0; i < onBlack.length; i += 4) {
    const through =
      (onWhite[i]! + onWhite[i + 1]! + onWhite[i + 2]! - onBlack[i]! - onBlack[i + 1]! - onBlack[i + 2]!) / 3
    const alpha = Math.max(0, Math.min(255, Math.round(255 - through)))
    for (let channel = i; channel < i + 3; channel++) {
      onBlack[channel] = alpha === 0 ? 0 : Math.min(255, Math.round((onBlack[channel]! * 255) / alpha))
    }
    onBlack[i + 3] = alpha
  }
}

/** What is shown, of how much, and how: enough to draw it again. */
function legendaDeFiguraDeTratos(path: string, state: TractState): string {
  const { buffers, tracto, selecao, modoCor, escalarNome, vista } = state
  const { decimado, feixesMostrados, totalFeixes, passo } = buffers!.selecao
  const feixes = number(feixesMostrados)
  return juntar([
    baseName(path),
    tracto?.formato.toUpperCase(),
    state.capContagem && t('tratos.figura.contagem', { feixes }),
    decimado
      ? t('tratos.figura.amostra', { mostrados: feixes, total: number(totalFeixes), passo: number(passo) })
      : t('tratos.figura.completo', { total: number(totalFeixes) }),
    isFiltered(state) &&
      t('tratos.figura.selecao', { selecionados: number(selecao!.quantos), desenhados: feixes }),
    t(`tratos.vista.${vista ?? 'livre'}`),
    modoCor === 'direcao'
      ? t('tratos.figura.cor_direcao')
      : modoCor === 'escalar' && escalarNome
        ? t('tratos.figura.cor_escalar', { escalar: escalarNome })
        : t('tratos.figura.cor_uniforme'),
    state.capLegenda,
  ])
}

function juntar(parts: (string | false | undefined)[]): string {
  return parts.flatMap((part) => (part || '').trim() || []).join(' · ')
}
