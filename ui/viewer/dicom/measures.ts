import type { TextKey } from '../../../shared/i18n'
import type { DicomFrame, DicomInstance, DicomSeries } from '../../../shared/imaging'
import { number, sci, type Translate } from '../../shell'
import { length, type Point, sample } from '../kit'

export type MeasureKind = 'regua' | 'angulo' | 'retangulo' | 'elipse' | 'texto'
export type RegionKind = 'retangulo' | 'elipse'
export type Tool = 'nenhuma' | MeasureKind

/** In the order of their buttons. */
export const FERRAMENTAS = [
  { id: 'nenhuma', icon: '✋', label: 'dicom.ferramenta.navegar' },
  { id: 'regua', icon: '📏', label: 'dicom.ferramenta.regua' },
  { id: 'angulo', icon: '📐', label: 'dicom.ferramenta.angulo' },
  { id: 'retangulo', icon: '▭', label: 'dicom.ferramenta.retangulo' },
  { id: 'elipse', icon: '◯', label: 'dicom.ferramenta.elipse' },
  { id: 'texto', icon: '🏷️', label: 'dicom.ferramenta.texto' },
] as const satisfies { id: Tool; icon: string; label: TextKey }[]

export const ICONE_MEDIDA = byTool((tool) => tool.icon)
export const CHAVE_NOME_MEDIDA = byTool((tool) => tool.label)

/** The size of a pixel. Where the file gives none, lengths are counted in pixels. */
export interface EspacamentoPixel {
  x: number
  y: number
  conhecido: boolean
}

export interface RegionStats {
  n: number
  media: number
  desvio: number
  minimo: number
  maximo: number
}

/** What was drawn, in the image's pixels; whole numbers are their edges. */
export type Sketch =
  | { tipo: 'regua' | RegionKind; a: Point; b: Point }
  | { tipo: 'angulo'; a: Point; v: Point; b: Point }
  | { tipo: 'texto'; a: Point; texto: string }

/** A finished drawing, with what is needed to say how large it is. */
export type Measured = (
  | Exclude<Sketch, { tipo: RegionKind | 'regua' }>
  | { tipo: 'regua'; a: Point; b: Point }
  | { tipo: RegionKind; a: Point; b: Point; stats?: RegionStats }
) & {
  espacamento: EspacamentoPixel
  unidade: string
  /** The one that it was made on, in a file of several. */
  frame?: { index: number; count: number }
}

interface Image {
  series: DicomSeries
  instance: DicomInstance
  frame: Pick<DicomFrame, 'width' | 'height'>
}

const TAG_ESPACAMENTO = 'x00280030'
const IN_PIXELS: EspacamentoPixel = { x: 1, y: 1, conhecido: false }
const EMPTY: RegionStats = { n: 0, media: 0, desvio: 0, minimo: 0, maximo: 0 }

/**
 * Of one image. Without a size, pixels still have proportions, and are as long as their shorter side. The series' text
 * is that of one file, rounded for reading: it serves only where no image gives a size itself.
 */
export function spacingOf(
  series: DicomSeries | undefined,
  instance: DicomInstance | undefined,
): EspacamentoPixel {
  if (instance?.pixelSpacingMm) {
    const [y, x] = instance.pixelSpacingMm
    return { x, y, conhecido: true }
  }
  const told = series?.instances?.some(({ pixelSpacingMm }) => pixelSpacingMm)
    ? IN_PIXELS
    : lerEspacamento(series)
  if (told.conhecido || !instance?.pixelAspectRatio) return told
  const [high, wide] = instance.pixelAspectRatio
  const shorter = Math.min(high, wide)
  return { x: wide / shorter, y: high / shorter, conhecido: false }
}

/** The size of an image on the body, or on paper, in units of its pixels' shorter side. */
export function proportions({ series, instance, frame }: Image) {
  const { x, y } = spacingOf(series, instance)
  const shorter = Math.min(x, y)
  const [ax, ay] = [x / shorter, y / shorter]
  return { ax, ay, unitsW: frame.width * ax, unitsH: frame.height * ay }
}

/** "0,3 × 0,6 mm" says the distance of rows, then that of columns. */
export function lerEspacamento(series: Pick<DicomSeries, 'tags'> | undefined): EspacamentoPixel {
  const text = series?.tags.find(({ tag }) => tag === TAG_ESPACAMENTO)?.value ?? ''
  const [y, x = y] = text
    .split(/[×x]/i)
    .map((part) => Number.parseFloat(part.replace(/[^\d,.-]/g, '').replace(',', '.')))
    .filter((mm) => mm > 0 && mm < Infinity)
  return y === undefined ? IN_PIXELS : { x: x!, y, conhecido: true }
}

export function distancia(a: Point, b: Point, { x, y }: EspacamentoPixel): number {
  return Math.hypot((b.x - a.x) * x, (b.y - a.y) * y)
}

/** At the vertex, on the body: pixels need not be square. */
export function anguloGraus(a: Point, v: Point, b: Point, { x, y }: EspacamentoPixel): number {
  const [ax, ay, bx, by] = [(a.x - v.x) * x, (a.y - v.y) * y, (b.x - v.x) * x, (b.y - v.y) * y]
  if ((ax === 0 && ay === 0) || (bx === 0 && by === 0)) return 0
  // The arc cosine would lose digits near 0 and 180 degrees.
  return (Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by)) * 180) / Math.PI
}

export function areaRegiao(tipo: RegionKind, a: Point, b: Point, { x, y }: EspacamentoPixel): number {
  const box = Math.abs(b.x - a.x) * x * Math.abs(b.y - a.y) * y
  return tipo === 'elipse' ? (Math.PI * box) / 4 : box
}

/** A rectangle takes the pixels at its edges too; an ellipse those whose centre lies inside. */
export function estatisticasRegiao(
  { data, width, height }: Pick<DicomFrame, 'data' | 'width' | 'height'>,
  tipo: RegionKind,
  a: Point,
  b: Point,
): RegionStats {
  const x0 = Math.max(0, Math.floor(Math.min(a.x, b.x)))
  const x1 = Math.min(width - 1, Math.ceil(Math.max(a.x, b.x)))
  const y0 = Math.max(0, Math.floor(Math.min(a.y, b.y)))
  const y1 = Math.min(height - 1, Math.ceil(Math.max(a.y, b.y)))
  const centreX = (a.x + b.x) / 2
  const centreY = (a.y + b.y) / 2
  const radiusX = Math.abs(b.x - a.x) / 2
  const radiusY = Math.abs(b.y - a.y) / 2
  const isEllipse = tipo === 'elipse'
  if (isEllipse && !(radiusX > 0 && radiusY > 0)) return EMPTY

  let n = 0
  let sum = 0
  let squares = 0
  let minimo = Infinity
  let maximo = -Infinity
  // Sums of differences from one of the values keep the digits that large values would lose.
  let origin = Number.NaN
  for (let j = y0; j <= y1; j++) {
    const v = (j + 0.5 - centreY) / radiusY
    for (let i = x0; i <= x1; i++) {
      const u = (i + 0.5 - centreX) / radiusX
      if (isEllipse && u * u + v * v > 1) continue
      const value = data[j * width + i]!
      if (!Number.isFinite(value)) continue
      if (n === 0) origin = value
      const difference = value - origin
      n++
      sum += difference
      squares += difference * difference
      if (value < minimo) minimo = value
      if (value > maximo) maximo = value
    }
  }
  if (n === 0) return EMPTY
  const variance = n > 1 ? Math.max(0, (squares - (sum * sum) / n) / (n - 1)) : 0
  return { n, media: origin + sum / n, desvio: Math.sqrt(variance), minimo, maximo }
}

export function linearUnit({ conhecido }: EspacamentoPixel): 'mm' | 'px' {
  return conhecido ? 'mm' : 'px'
}

export function valueUnit(image: Pick<Image, 'series' | 'instance'>, t: Translate): string {
  return inHounsfield(image) ? 'HU' : t('dicom.unidade.arbitraria')
}

/** Colours made of a CT are no longer its values. */
export function inHounsfield({ series, instance }: Pick<Image, 'series' | 'instance'>): boolean {
  return isCt(series) && !inColour(instance)
}

export function inColour({ photometricInterpretation }: DicomInstance): boolean {
  return !/^(MONOCHROME|$)/i.test(photometricInterpretation ?? '')
}

export function isCt({ modality }: Pick<DicomSeries, 'modality'>): boolean {
  return modality.toUpperCase() === 'CT'
}

/** "12,35 mm", "90,0°", "25,00 mm²" or the annotation. */
export function rotuloMedida(measure: Measured): string {
  const { espacamento } = measure
  switch (measure.tipo) {
    case 'regua':
      return `${length(distancia(measure.a, measure.b, espacamento), 2)} ${linearUnit(espacamento)}`
    case 'angulo':
      return `${number(anguloGraus(measure.a, measure.v, measure.b, espacamento), 1)}°`
    case 'texto':
      return measure.texto
    default: {
      const area = areaRegiao(measure.tipo, measure.a, measure.b, espacamento)
      return `${length(area, 2)} ${linearUnit(espacamento)}²`
    }
  }
}

/** "quadro 12/24", of which its values are; null in a file of one. */
export function frameText({ frame }: Measured, t: Translate): string | null {
  return frame ? t('dicom.quadro.painel', { indice: frame.index + 1, total: frame.count }) : null
}

/** The values in a region; null for other kinds, and while a region is being drawn. */
export function detalheMedida(measure: Measured, t: Translate): string | null {
  if (!('stats' in measure) || !measure.stats) return null
  const { n, media, desvio, minimo, maximo } = measure.stats
  if (n === 0) return t('dicom.medida.regiao_vazia')
  return t('dicom.medida.estatistica', {
    n: number(n),
    media: sci(media),
    desvio: sci(desvio),
    minimo: sample(minimo),
    maximo: sample(maximo),
    unidade: measure.unidade,
  })
}

function byTool<K extends 'icon' | 'label', T extends (typeof FERRAMENTAS)[number][K]>(
  value: (tool: (typeof FERRAMENTAS)[number]) => T,
): Record<MeasureKind, T> {
  return Object.fromEntries(FERRAMENTAS.map((tool) => [tool.id, value(tool)])) as Record<MeasureKind, T>
}
