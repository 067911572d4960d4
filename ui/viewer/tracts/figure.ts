/*
 * Turns the tracts on screen into a PNG figure. The entry point turns down a view with nothing to
 * draw and otherwise hands saveFigure a callback. That callback reads the state once, settles the
 * scale, has the view's drawing render the picture anew, and returns it with a caption built from
 * the same state.
 */
import { withoutEnding } from '../../../shared/files'
import { baseName, number, t, useStore } from '../../shell'
import { type Background, type Figure, pixelRatio, possibleScale, saveFigure, tellReduced } from '../kit'
import { missingText } from '../streamlines'
import { paramsOf, sizeOf } from './drawing'
import { COR_FUNDO, type Ground, mvpOf } from './frame'
import { letrasDeOrientacao } from './projection'
import { isFiltered } from './regions'
import type { TractState, TractView } from './state'

/**
 * Also the colour that halos take, since the picture's parameters carry one ground for both.
 * Transparent is zero in the colours as well as in alpha.
 */
const GROUND: Record<Background, Ground> = {
  branco: [1, 1, 1, 1],
  transparente: [0, 0, 0, 0],
  tela: COR_FUNDO,
}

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

/** As it is now, whatever changes on the screen while it is drawn. */
async function figureOf(view: TractView): Promise<Figure> {
  const state = view.getState()
  const params = paramsOf(view)
  // Checked again because this runs from a callback, when the drawing or the buffers may have
  // gone. Past this point the buffers are there, which the caption relies on.
  if (!view.drawing || !params) throw new Error(t('tratos.captura.sem_vista'))
  const { capFundo, capAmpliacao, vista } = state
  const ratio = pixelRatio()
  const legenda = legendaDeFiguraDeTratos(view.path, state)
  // The size at scale 1, in device pixels: a view 800 wide at a pixel ratio of 2 gives 1600, and a
  // scale of 3 makes photograph draw 4800.
  const [width, height] = sizeOf(params, ratio)
  const rotulo = t(`tratos.vista.${vista ?? 'livre'}`)
  // May come out smaller than what was asked for, so everything below uses this value and not
  // capAmpliacao.
  const ampliacao = possibleScale([{ width, height, rotulo }], { ampliacao: capAmpliacao, legenda })
  tellReduced('tratos.captura.ampliacao_reduzida', capAmpliacao, ampliacao)
  // The method photograph reads the state itself as soon as it is called. An await before this
  // call could let picture and caption drift apart.
  const panel = {
    canvas: await view.drawing.photograph({ ...params, fundo: GROUND[capFundo] }, ampliacao),
    density: ampliacao,
    rotulo,
    orientacao: letrasDeOrientacao(mvpOf(params)) ?? undefined,
    mmPorPixel: 1 / (params.viewport.zoom * ratio),
  }
  return {
    panel,
    ampliacao,
    legenda,
    capFundo,
    capProcedencia: state.capProcedencia,
    barraDeEscala: state.capEscala,
    mostrarOrientacao: state.capOrientacao,
  }
}

/** What is shown, of how much, and how: enough to draw it again. */
function legendaDeFiguraDeTratos(path: string, state: TractState): string {
  const { info, buffers, tracto, selecao, modoCor, escalarNome, vista } = state
  const { decimado, feixesMostrados, totalFeixes, passo } = buffers!.selecao
  const feixes = number(feixesMostrados)
  const missing = info && missingText(info)
  return juntar([
    baseName(path),
    tracto?.formato.toUpperCase(),
    state.capContagem && t('tratos.figura.contagem', { feixes }),
    decimado
      ? t('tratos.figura.amostra', { mostrados: feixes, total: number(totalFeixes), passo: number(passo) })
      : !missing && t('tratos.figura.completo', { total: number(totalFeixes) }),
    missing,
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

/**
 * Drops parts that are false, null, undefined or blank, so callers can write conditions inline:
 * 'a', false, ' ' and 'b' become 'a · b'.
 */
function juntar(parts: (string | false | null | undefined)[]): string {
  return parts.flatMap((part) => (part || '').trim() || []).join(' · ')
}
