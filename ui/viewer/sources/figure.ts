/*
 * Builds the picture file of the bench, either the map alone or all three panels stacked, with a
 * legend that says how the map came about. The panels on the screen only lend their sizes;
 * everything is painted again on a fresh canvas, enlarged as the state asks and as far as the side
 * limit allows. `writeFigure` needs the bench to be mounted, since `panelOf` finds the canvases
 * through `sources.stage`.
 */
import { withoutEnding } from '../../../shared/files'
import { baseName, decimalDaTela, number, sci, t, useStore } from '../../shell'
import { type Background, type Figure, OWN_MEMORY, pixelRatio, saveFigure, tellReduced } from '../kit'
import { desenharMapa, scaleOf } from './drawing'
import type { RegularizationInfo } from './manifest'
import { type BenchTheme, desenharCurvas, desenharSensores, TEMA_CLARO, TEMA_PALCO, timeAxis } from './panels'
import { limitesDeCor } from './series'
import type { Sources } from './state'

/**
 * Longest side of the finished canvas, in its own pixels.
 */
const TETO_LADO = 16_384
/**
 * Space between stacked panels, in CSS pixels, before any enlargement.
 */
const GAP = 6

/**
 * A null `fundo` leaves the ground unpainted, while the ink stays that of the light theme.
 */
const THEMES: Record<Background, BenchTheme> = {
  branco: TEMA_CLARO,
  transparente: { ...TEMA_CLARO, fundo: null },
  tela: TEMA_PALCO,
}

/** Saves the map, or all three pictures, drawn anew as large as the figure needs them. */
export async function writeFigure(sources: Sources): Promise<void> {
  const { toast } = useStore.getState()
  if (!sources.stage) return toast({ kind: 'warning', title: t('bancada.captura.sem_vista') })
  const texts = {
    provenance: 'figura.procedencia.titulo_fonte',
    saved: 'bancada.captura.salvo',
    failed: 'bancada.captura.erro',
  } as const
  // The drawing is handed over as a function, so it runs, and may throw for want of a context,
  // inside `saveFigure`.
  await saveFigure(`${withoutEnding(baseName(sources.path))}_fonte.png`, () => figureOf(sources), texts)
}

function figureOf(sources: Sources): Figure {
  const { capFundo, capProcedencia, captureScope, capEscala } = sources.getState()
  return {
    ...panelOf(sources),
    capFundo,
    capProcedencia,
    legenda: legendaDeFiguraDeFonte(sources),
    barraDeEscala: captureScope === 'cerebro' && capEscala,
    mostrarOrientacao: false,
  }
}

function panelOf(sources: Sources) {
  const state = sources.getState()
  const { data } = sources
  const theme = THEMES[state.capFundo]
  const isMap = state.captureScope === 'cerebro'
  // Relies on the order in which `Pictures` lays out its canvases.
  const [sensors, map, curves] = [...sources.stage!.querySelectorAll('canvas')]
  // The map's width serves for every panel, so the stacked pictures line up.
  const width = Math.max(1, Math.round(map!.clientWidth))
  const time = { data, eixo: timeAxis(data), instante: state.instante, theme }
  const ratio = pixelRatio()
  // A null `paint` marks the map, which is drawn in another way than the traces and is the only
  // one kept when the scope is the map.
  const all = [
    { key: 'bancada.painel.sensores', of: sensors!, paint: desenharSensores },
    { key: 'bancada.painel.mapa', of: map!, paint: null },
    { key: 'bancada.painel.curvas', of: curves!, paint: desenharCurvas },
  ] as const
  const pictures = all.filter(({ paint }) => !isMap || !paint)
  // Starting at -GAP cancels the gap after the last panel: three panels of 100 give -6 + 3 * 106 =
  // 312.
  const height = pictures.reduce((sum, { of }) => sum + of.clientHeight + GAP, -GAP)
  // The largest whole enlargement whose longer side stays within the limit: 1000 CSS pixels at a
  // ratio of 2 allow floor(16384 / 2000) = 8. It never falls below 1.
  const most = Math.max(1, Math.floor(TETO_LADO / (Math.max(width, height) * ratio)))
  const ampliacao = Math.min(state.capAmpliacao, most)
  tellReduced('bancada.captura.ampliacao_reduzida', state.capAmpliacao, ampliacao)

  const scale = ratio * ampliacao
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d', OWN_MEMORY)
  if (!context) throw new Error(t('bancada.captura.sem_contexto'))
  let top = 0
  for (const { key, of, paint } of pictures) {
    const own = of.clientHeight
    context.save()
    context.translate(0, Math.round(top * scale))
    if (!paint) {
      // The map takes its size in canvas pixels, so it must come before the context is scaled. The
      // traces and names after it are given in CSS pixels.
      desenharMapa(sources, context, Math.round(width * scale), Math.round(own * scale), theme.fundo)
    }
    context.scale(scale, scale)
    context.beginPath()
    context.rect(0, 0, width, own)
    // Keeps a trace from running into the panel above or below.
    context.clip()
    paint?.(context, width, own, time)
    if (!isMap) {
      context.font = '12px "Plex Sans", sans-serif'
      context.fillStyle = theme.tinta
      context.textBaseline = 'top'
      context.fillText(t(key), 8, 6)
    }
    // Undoes the shift, the scale and the clip together; otherwise they would add up from panel to
    // panel.
    context.restore()
    top += own + GAP
  }
  // Counts pixels before the enlargement, which goes along as `density`: 2 CSS pixels for a
  // millimetre at a ratio of 2 make 1 / 4 = 0.25 mm. A montage has no single scale, hence
  // undefined.
  const mmPorPixel = isMap ? 1 / (scaleOf(sources, state.zoom, width, height) * ratio) : undefined
  const rotulo = t(isMap ? 'bancada.painel.mapa' : 'bancada.figura.montagem')
  return { panel: { canvas, density: ampliacao, rotulo, mmPorPixel }, ampliacao }
}

/** What a map of sources is worth nothing without. */
function legendaDeFiguraDeFonte(sources: Sources): string {
  const state = sources.getState()
  const { serie, meta, regularizacao, emIndice } = sources.data
  const { instante, modoEscala, limiar, mapaCor, capLegenda } = state
  // The same call as in `desenharMapa`, so the legend gives the range the colours were drawn with.
  const [min, max] = limitesDeCor(serie, modoEscala, instante)
  const seconds = decimalDaTela(serie.tempos[instante]!.toFixed(4))
  return [
    baseName(sources.path),
    emIndice
      ? t('bancada.figura.em_indice', { k: instante })
      : t('bancada.figura.instante', { k: instante + 1, n: serie.nInstantes, t: seconds }),
    meta.metodo
      ? t('bancada.figura.metodo', { metodo: meta.metodo.toUpperCase() })
      : t('bancada.figura.metodo_ausente'),
    t('bancada.figura.regularizacao', { texto: descreverRegularizacao(regularizacao) }),
    meta.nEletrodos === null
      ? t('bancada.figura.eletrodos_desconhecidos')
      : t('bancada.figura.eletrodos', { n: number(meta.nEletrodos) }),
    meta.razaoSubdeterminacao !== null &&
      t('bancada.figura.razao', { razao: number(Math.round(meta.razaoSubdeterminacao)) }),
    t('bancada.figura.escala', { min: sci(min), max: sci(max), modo: t(`bancada.escala.${modoEscala}`) }),
    t('bancada.figura.limiar', { pct: Math.round(100 * limiar) }),
    t(`colormap.${mapaCor}`),
    meta.unidade,
    capLegenda.trim(),
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * Several spellings lead to one text. The keys are in lower case because the manifest reader
 * lowers the rule before it gets here.
 */
const RULES = {
  curva_l: 'bancada.figura.regra.curva_l',
  'curva-l': 'bancada.figura.regra.curva_l',
  l_curve: 'bancada.figura.regra.curva_l',
  lcurve: 'bancada.figura.regra.curva_l',
  gcv: 'bancada.figura.regra.gcv',
  snr: 'bancada.figura.regra.snr',
} as const

/**
 * A rule without a text of its own is shown as the result wrote it. The numbers are compared with
 * null, so a value of 0 is still printed.
 */
function descreverRegularizacao(info: RegularizationInfo | null): string {
  if (!info) return t('bancada.figura.regularizacao_ausente')
  const { regra, lambda, snr } = info
  const known = regra && regra in RULES ? t(RULES[regra as keyof typeof RULES]) : regra
  return [
    known,
    lambda !== null && t('bancada.figura.lambda', { valor: sci(lambda) }),
    snr !== null && t('bancada.figura.snr', { valor: number(snr, 2) }),
  ]
    .filter(Boolean)
    .join(', ')
}
