import type { Affine, Triple } from '../../../shared/imaging'
import { voxelSize } from './plane'
import { cross } from './vectors'

export const VERSAO_MARCACOES = 1
export const TIPOS = ['ponto', 'linha', 'angulo', 'poligono', 'regiao'] as const
export type AnnotationKind = (typeof TIPOS)[number]

/** In voxels, not necessarily whole: whole numbers are their centres. */
export interface VoxelPoint {
  x: number
  y: number
  z: number
}

export interface Measurement {
  valor: number
  /** "mm", "°" or "mm²" */
  unidade: string
}

export interface Annotation {
  id: string
  tipo: AnnotationKind
  nome: string
  /** "#ffd400" */
  cor: string
  pontos: VoxelPoint[]
  visivel: boolean
  /** ISO 8601, in UTC. */
  criadoEm: string
  nota?: string
  medida?: Measurement
}

/** The annotations of one volume. A value: every change makes a new one. */
export interface AnnotationSet {
  versao: typeof VERSAO_MARCACOES
  volumePath: string
  dims: Triple
  /** Of x, y and z, always above 0, then the header's time step. */
  pixDims: number[]
  marcacoes: Annotation[]
}

export const PALETA_MARCACOES = [
  '#ffd400',
  '#00e5ff',
  '#ff3b30',
  '#4cd964',
  '#ff8f00',
  '#c77dff',
  '#ff5fa2',
  '#00c2a8',
  '#6ab7ff',
  '#b5e61d',
] as const

const CASAS_MEDIDA = 6

// These names stand in files, where nobody has given another, so they are the same in every language.
const KINDS: Record<AnnotationKind, { rotulo: string; min: number; max?: number }> = {
  ponto: { rotulo: 'Ponto', min: 1, max: 1 },
  linha: { rotulo: 'Linha', min: 2, max: 2 },
  angulo: { rotulo: 'Ângulo', min: 3, max: 3 },
  poligono: { rotulo: 'Polígono', min: 3 },
  regiao: { rotulo: 'Região', min: 3 },
}

export function rotuloDoTipo(tipo: AnnotationKind): string {
  return KINDS[tipo].rotulo
}

/** How many points a kind takes; without a `max`, as many as one likes. */
export function aridadeDoTipo(tipo: AnnotationKind): { min: number; max?: number } {
  const { min, max } = KINDS[tipo]
  return { min, max }
}

export function novoId(): string {
  return crypto.randomUUID()
}

/** "#AbC" gives "#aabbcc"; what is no colour gives an empty text. */
export function normalizarCor(color: string): string {
  const text = color.trim().toLowerCase()
  if (/^#[0-9a-f]{3}$/.test(text)) return text.replace(/[0-9a-f]/g, '$&$&')
  return /^#[0-9a-f]{6}$/.test(text) ? text : ''
}

/** The first colour that isn't in use yet. */
export function proximaCor(inUse: readonly string[] = []): string {
  const taken = new Set(inUse.map(normalizarCor))
  const free = PALETA_MARCACOES.find((color) => !taken.has(color))
  return free ?? PALETA_MARCACOES[inUse.length % PALETA_MARCACOES.length]!
}

export interface AnnotationOptions
  extends Partial<Pick<Annotation, 'id' | 'nome' | 'cor' | 'visivel' | 'criadoEm' | 'nota'>> {
  usedColours?: readonly string[]
  /** Without voxel sizes it isn't measured. */
  pixDims?: readonly number[]
  affine?: Affine
}

export function criarMarcacao(
  tipo: AnnotationKind,
  points: readonly VoxelPoint[],
  { id, nome, cor, usedColours, visivel = true, criadoEm, nota, pixDims, affine }: AnnotationOptions = {},
): Annotation {
  const pontos = sanearPontos(tipo, points)
  const medida = pixDims && medir({ tipo, pontos }, pixDims, affine)
  return {
    id: id?.trim() || novoId(),
    tipo,
    nome: nome?.trim() || rotuloDoTipo(tipo),
    cor: normalizarCor(cor ?? '') || proximaCor(usedColours),
    pontos,
    visivel,
    criadoEm: criadoEm ?? new Date().toISOString(),
    ...(nota?.trim() && { nota }),
    ...(medida && { medida }),
  }
}

export function conjuntoVazio(
  volumePath: string,
  dims: readonly number[],
  pixDims: readonly number[],
): AnnotationSet {
  return {
    versao: VERSAO_MARCACOES,
    volumePath,
    dims: dims.slice(0, 3).map(Math.trunc) as Triple,
    pixDims: [...escalaSegura(pixDims), ...pixDims.slice(3)],
    marcacoes: [],
  }
}

export function adicionarMarcacao(conjunto: AnnotationSet, marcacao: Annotation): AnnotationSet {
  return { ...conjunto, marcacoes: [...conjunto.marcacoes, marcacao] }
}

export function removerMarcacao(conjunto: AnnotationSet, id: string): AnnotationSet {
  return { ...conjunto, marcacoes: conjunto.marcacoes.filter((marcacao) => marcacao.id !== id) }
}

/** A length, an angle or an area on the body; null for a point, and for what has none, like an angle without arms. */
export function medir(
  { tipo, pontos }: Pick<Annotation, 'tipo' | 'pontos'>,
  pixDims: readonly number[],
  affine?: Affine,
): Measurement | null {
  if (tipo === 'ponto' || pontos.length < KINDS[tipo].min) return null
  const linear = affine ? linearDaAffine(affine, pixDims) : null
  const scale = escalaSegura(pixDims)
  const places = pontos.map((point) => paraMundo(point, linear, scale))
  const [valor, unidade] = measure(tipo, places)
  if (!Number.isFinite(valor)) return null
  // Under a microscope, these decimals would leave nothing.
  const rounded = valor < 1 ? Number(valor.toPrecision(CASAS_MEDIDA)) : arredondar(valor, CASAS_MEDIDA)
  return { valor: rounded, unidade }
}

function measure(tipo: Exclude<AnnotationKind, 'ponto'>, places: Triple[]): [valor: number, unidade: string] {
  const [first, second, third] = places as [Triple, Triple, Triple]
  if (tipo === 'linha') return [norma(subtrair(second, first)), 'mm']
  if (tipo === 'angulo') return [angleBetween(subtrair(first, second), subtrair(third, second)), '°']
  return [areaPoligono(places), 'mm²']
}

function angleBetween(a: Triple, b: Triple): number {
  if (norma(a) < 1e-9 || norma(b) < 1e-9) return Number.NaN
  // The arc cosine would lose digits near 0 and 180 degrees.
  return (Math.atan2(norma(cross(a, b)), a[0] * b[0] + a[1] * b[1] + a[2] * b[2]) * 180) / Math.PI
}

/** Of a polygon that lies anyhow in space; of one that isn't flat, the largest shadow it can throw. */
function areaPoligono(places: readonly Triple[]): number {
  const centre = [0, 1, 2].map(
    (k) => places.reduce((sum, place) => sum + place[k]!, 0) / places.length,
  ) as Triple
  const arms = places.map((place) => subtrair(place, centre))
  const sum: Triple = [0, 0, 0]
  arms.forEach((arm, i) => {
    cross(arm, arms[(i + 1) % arms.length]!).forEach((part, k) => {
      sum[k]! += part
    })
  })
  return norma(sum) / 2
}

type Matrix3 = readonly [Triple, Triple, Triple]

/** From voxels to millimetres, without where the volume lies. Null when the header gives nothing usable. */
function linearDaAffine(affine: Affine, pixDims: readonly number[]): Matrix3 | null {
  const linear = affine.slice(0, 3).map((row) => row.slice(0, 3)) as [Triple, Triple, Triple]
  const [a, b, c] = linear
  const determinant =
    a[0] * (b[1] * c[2] - b[2] * c[1]) -
    a[1] * (b[0] * c[2] - b[2] * c[0]) +
    a[2] * (b[0] * c[1] - b[1] * c[0])
  if (!(Math.abs(determinant) >= 1e-12 && Math.abs(determinant) < Infinity)) return null
  // Voxels that aren't 1 mm wide in a matrix of ones: nobody has filled it in.
  const isIdentity = linear.every((row, i) => row.every((value, k) => value === (i === k ? 1 : 0)))
  return isIdentity && escalaSegura(pixDims).some((size) => size !== 1) ? null : linear
}

export function escalaSegura(pixDims: readonly number[] = []): Triple {
  return [voxelSize(pixDims, 0), voxelSize(pixDims, 1), voxelSize(pixDims, 2)]
}

function paraMundo({ x, y, z }: VoxelPoint, linear: Matrix3 | null, scale: Readonly<Triple>): Triple {
  if (!linear) return [x * scale[0], y * scale[1], z * scale[2]]
  return linear.map((row) => row[0] * x + row[1] * y + row[2] * z) as Triple
}

function subtrair(a: Readonly<Triple>, b: Readonly<Triple>): Triple {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
}

function norma([x, y, z]: Readonly<Triple>): number {
  return Math.hypot(x, y, z)
}

export function arredondar(value: number, places: number): number {
  const factor = 10 ** places
  return Math.round(value * factor) / factor
}

/** Without what is no place, and without points beyond those that the kind takes. */
export function sanearPontos(
  tipo: AnnotationKind,
  points: readonly (VoxelPoint | null | undefined)[],
): VoxelPoint[] {
  return points
    .filter((point) => point != null && [point.x, point.y, point.z].every(Number.isFinite))
    .slice(0, KINDS[tipo].max)
    .map((point) => ({ x: point!.x, y: point!.y, z: point!.z }))
}
