import type { Colormap } from '../../shell'
import { sliceToImageData } from './colour'
import type { Letters } from './plane'

/** How a figure for print looks, unless its maker says otherwise. */
export const PADRAO = {
  fundo: '#000000',
  /** Of everything written. */
  tinta: '#ffffff',
  /** Around the panels and between them, in figure units. */
  margem: 12,
  barraDeEscala: true,
  mostrarOrientacao: true,
  /** Pixels of the figure for each of its units. */
  ampliacao: 1,
}

export interface FigureOptions extends Partial<typeof PADRAO> {
  /** At most three when it isn't given. */
  colunas?: number
  legenda?: string
  /** Of the maps in the panels. */
  escalas?: ColourScale[]
}

/** A map's colours, what stands along them from the first to the last, and the map's name. */
export interface ColourScale {
  colormap: Colormap
  marks: readonly string[]
  name: string
}

/** A finished picture, and what is written around it. */
export interface FigureSource {
  canvas: HTMLCanvasElement
  /** Pixels of the canvas for each figure unit: more than 1 where it was drawn larger, to be sharp when enlarged. */
  density?: number
  rotulo?: string
  orientacao?: Letters
  /** Millimetres of one figure unit; without them there is no scale bar. */
  mmPorPixel?: number
}

/** Beyond these a canvas stays blank without an error. */
const MAX_SIDE = 65_535
const MAX_PIXELS = 2 ** 28

/** For canvases that a figure is made of: in the graphics card's memory they could be lost on the way. */
export const OWN_MEMORY: CanvasRenderingContext2DSettings = { willReadFrequently: true }

const LABEL_HEIGHT = 18
/** Of the caption: the space under it, and each of its lines. */
const CAPTION_PADDING = 6
const CAPTION_LINE = 16
/** More than a letter of the caption takes on the average. */
const LETTER_WIDTH = 7
/** A map's name, its colours and their marks, and the space under them. */
const SCALE_HEIGHT = 46
const SCALE_BAR = { width: 180, height: 10 }
const OUTLINE = 3
const FONT = '"Plex Sans", sans-serif'

/** Puts panels on a grid, with their labels, letters and scale bars, and answers the figure as a PNG file. */
export async function comporVista(sources: FigureSource[], options: FigureOptions): Promise<Uint8Array> {
  const panels = sources.filter(({ canvas }) => canvas.width > 0 && canvas.height > 0)
  if (panels.length === 0) throw new Error('Nenhum painel com conteúdo para capturar.')
  const { fundo, tinta, margem, barraDeEscala, mostrarOrientacao } = { ...PADRAO, ...options }
  const { width, height, places, lines, scalesTop } = arrange(panels.map(sizeOf), options)
  const scale = possibleScale(panels.map(sizeOf), options)

  const figure = document.createElement('canvas')
  figure.width = Math.round(width * scale)
  figure.height = Math.round(height * scale)
  const context = figure.getContext('2d', OWN_MEMORY)
  if (!context) throw new Error('O navegador não forneceu contexto 2D para a captura.')
  context.scale(scale, scale)
  context.imageSmoothingEnabled = false
  context.fillStyle = fundo
  context.fillRect(0, 0, width, height)
  for (const [i, { canvas, rotulo, orientacao, mmPorPixel, ...panel }] of panels.entries()) {
    const { cell, x, y } = places[i]!
    const size = sizeOf({ canvas, ...panel })
    if (rotulo) write(context, tinta, rotulo, cell.x, cell.y, 'left', 'top')
    context.drawImage(canvas, x, y, size.width, size.height)
    if (mostrarOrientacao && orientacao) {
      desenharOrientacao(context, x, y, size.width, size.height, orientacao, tinta, fundo)
    }
    if (barraDeEscala && mmPorPixel) {
      desenharBarraDeEscala(context, x + 8, y + size.height, size.width, mmPorPixel, tinta, fundo)
    }
  }
  for (const [i, one] of (options.escalas ?? []).entries()) {
    drawColourScale(context, one, margem, scalesTop + i * SCALE_HEIGHT, width - 2 * margem, tinta)
  }
  for (const [i, line] of lines.entries()) {
    const bottom = height - CAPTION_PADDING - (lines.length - 1 - i) * CAPTION_LINE
    write(context, tinta, line, margem, bottom, 'left', 'bottom')
  }

  const blob = await new Promise<Blob | null>((resolve) => figure.toBlob(resolve, 'image/png'))
  if (!blob) throw new Error('Não foi possível converter a vista em PNG.')
  return blobParaBytes(blob)
}

interface Size {
  width: number
  height: number
  /** Whether something is written above it. */
  rotulo?: string
}

function sizeOf({ canvas, density = 1, rotulo }: FigureSource): Size {
  return { width: canvas.width / density, height: canvas.height / density, rotulo }
}

/** The figure's size, where its panels come to lie, and its caption: each in the middle of its cell, below the label. */
export function arrange(
  panels: Size[],
  { colunas = 3, margem = PADRAO.margem, legenda, escalas = [] }: FigureOptions,
) {
  const columns = Math.max(1, Math.min(colunas, panels.length))
  const rows = Math.ceil(panels.length / columns)
  const cellWidth = Math.max(...panels.map(({ width }) => width))
  const cellHeight = Math.max(...panels.map(({ height }) => height))
  const label = panels.some(({ rotulo }) => rotulo) ? LABEL_HEIGHT : 0
  const width = columns * cellWidth + (columns + 1) * margem
  const lines = legenda ? emLinhas(legenda, Math.floor((width - 2 * margem) / LETTER_WIDTH)) : []
  const caption = lines.length > 0 ? lines.length * CAPTION_LINE + CAPTION_PADDING : 0
  const scalesTop = rows * (cellHeight + label) + (rows + 1) * margem
  return {
    width,
    height: scalesTop + escalas.length * SCALE_HEIGHT + caption,
    scalesTop,
    /** Of the caption. */
    lines,
    places: panels.map(({ width, height }, i) => {
      const cell = {
        x: margem + (i % columns) * (cellWidth + margem),
        y: margem + Math.floor(i / columns) * (cellHeight + label + margem),
      }
      const x = cell.x + Math.round((cellWidth - width) / 2)
      const y = cell.y + label + Math.round((cellHeight - height) / 2)
      return { cell, x, y }
    }),
  }
}

/** Broken between words; a word longer than a line is cut. */
function emLinhas(text: string, length: number): string[] {
  const most = Math.max(1, length)
  return text.match(new RegExp(`\\S.{0,${most - 1}}(?=\\s|$)|\\S{${most}}`, 'gu')) ?? []
}

/** The magnification that was asked for, or the greatest one that a canvas can hold. */
export function possibleScale(panels: Size[], options: FigureOptions): number {
  const { width, height } = arrange(panels, options)
  const { ampliacao = PADRAO.ampliacao } = options
  const most = Math.min(MAX_SIDE / width, MAX_SIDE / height, Math.sqrt(MAX_PIXELS / width / height))
  if (ampliacao <= most) return ampliacao
  return most >= 1 ? Math.floor(most) : Math.floor(most * 100) / 100
}

/** `outline` sets the letters off from whatever lies under them. */
export function desenharOrientacao(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  width: number,
  height: number,
  { top, right, bottom, left }: Letters,
  color: string,
  outline: string,
) {
  const letter = (text: string, x: number, y: number, align: CanvasTextAlign, baseline: CanvasTextBaseline) =>
    write(context, color, text, x, y, align, baseline, { outline })
  letter(top, x + width / 2, y + 4, 'center', 'top')
  letter(bottom, x + width / 2, y + height - 4, 'center', 'bottom')
  letter(left, x + 4, y + height / 2, 'left', 'middle')
  letter(right, x + width - 4, y + height / 2, 'right', 'middle')
}

/** The bar stands on `y`, the panel's lower edge. A panel too small for one gets none. */
export function desenharBarraDeEscala(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  panelWidth: number,
  mmPorPixel: number,
  color: string,
  outline: string,
) {
  const bar = scaleBar(panelWidth, mmPorPixel)
  if (!bar) return
  const line = y - 10
  context.beginPath()
  context.moveTo(x, line)
  context.lineTo(x + bar.length, line)
  for (const end of [x, x + bar.length]) {
    context.moveTo(end, line - 4)
    context.lineTo(end, line + 4)
  }
  context.strokeStyle = outline
  context.lineWidth = 2 + OUTLINE
  context.stroke()
  context.strokeStyle = color
  context.lineWidth = 2
  context.stroke()
  write(context, color, bar.text, x + bar.length / 2, line - 6, 'center', 'bottom', { outline, size: 11 })
}

function drawColourScale(
  context: CanvasRenderingContext2D,
  { colormap, marks, name }: ColourScale,
  x: number,
  y: number,
  room: number,
  color: string,
) {
  const strip = document.createElement('canvas')
  strip.width = 256
  strip.height = 1
  const entries = Float32Array.from({ length: 256 }, (_, i) => i)
  strip.getContext('2d', OWN_MEMORY)?.putImageData(sliceToImageData(entries, 256, 1, 0, 255, colormap), 0, 0)
  write(context, color, name, x, y, 'left', 'top', { most: room })
  const width = Math.min(SCALE_BAR.width, room)
  const top = y + 16
  context.drawImage(strip, x, top, width, SCALE_BAR.height)
  for (const [i, mark] of marks.entries()) {
    const share = i / (marks.length - 1)
    const align = share === 0 ? 'left' : share === 1 ? 'right' : 'center'
    write(context, color, mark, x + share * width, top + SCALE_BAR.height + 3, align, 'top', { size: 11 })
  }
}

/** A round length of about a fifth of the panel. */
export function scaleBar(panelWidth: number, mmPorPixel: number): { length: number; text: string } | null {
  if (!(mmPorPixel > 0 && mmPorPixel < Infinity)) return null
  const mm = passoRedondo(panelWidth * 0.2 * mmPorPixel)
  const length = mm / mmPorPixel
  if (length < 8 || length > 0.9 * panelWidth) return null
  return { length, text: mm >= 10 ? `${mm / 10} cm` : `${mm} mm` }
}

function write(
  context: CanvasRenderingContext2D,
  color: string,
  text: string,
  x: number,
  y: number,
  align: CanvasTextAlign,
  baseline: CanvasTextBaseline,
  { outline, size = 12, most }: { outline?: string; size?: number; most?: number } = {},
) {
  context.font = `${size}px ${FONT}`
  context.fillStyle = color
  context.textAlign = align
  context.textBaseline = baseline
  if (outline) {
    context.strokeStyle = outline
    context.lineWidth = OUTLINE
    context.lineJoin = 'round'
    context.strokeText(text, x, y)
  }
  context.fillText(text, x, y, most)
}

/** The greatest of 1, 2, 5, 10, 20… that a length reaches: what a scale bar is long. */
export function passoRedondo(mm: number): number {
  if (!(mm > 0 && mm < Infinity)) return 10
  const order = 10 ** Math.floor(Math.log10(mm))
  const normal = mm / order
  return (normal >= 5 ? 5 : normal >= 2 ? 2 : 1) * order
}

export async function blobParaBytes(blob: Blob): Promise<Uint8Array> {
  return new Uint8Array(await blob.arrayBuffer())
}
