import type { Triple } from '../../../../shared/imaging'
import { t } from '../../../shell'
import { corParaRgb, type Segment } from '../../kit'
import { aroundSegment } from '../algorithms/around'
import { rotularComponentes } from '../algorithms/components'
import { criarSegmentacao, type SegmentationState } from '../algorithms/labels'
import type { LabelStatistics } from '../algorithms/statistics'
import type { LabelItem, LabelTable } from './label-tables'

export const CORES_PROPOSTA = [
  '#f97316',
  '#22d3ee',
  '#a3e635',
  '#e879f9',
  '#38bdf8',
  '#facc15',
  '#f472b6',
  '#2dd4bf',
  '#8b5cf6',
  '#ef4444',
  '#10b981',
  '#6366f1',
  '#f59e0b',
  '#22c55e',
  '#3b82f6',
  '#cbd5e1',
]
const TETO_CLASSES_BRUTAS = 4096
const INTEGER_TOLERANCE = 0.001
const MAX_LESOES = 32

/** A segment that a model proposed. */
export interface ProposalSegment extends Segment {
  /** Whether its row counts voxels of others, or its voxels are counted in another's row. */
  sobreposto: boolean
  /** Ids of the segments inside it. */
  contem: number[]
}

export interface MaskProposal {
  estado: SegmentationState
  /** As proposed; those of `estado` change. */
  segmentos: ProposalSegment[]
  tabela: LabelTable | null
  /** The model's output. */
  caminho: string
  /** The rows can't be summed: some voxels are counted twice. */
  semTotal: boolean
  /** Values that the table doesn't know. */
  desconhecidos: number[]
  /** Values for which none of the 255 ids was left. */
  descartados: number[]
  voxelsDescartados: number
  /** Lesions that stay in the segment of their class. */
  lesoesAgrupadas: number
  /** The labels as proposed. */
  proposta: Uint8Array
}

type Samples = ArrayLike<number>

/** Whether a volume's values are labels, and what tells against it. */
export function pareceVolumeDeRotulos(dados: Samples) {
  const found = new Set<number>()
  let naoInteiros = 0
  let exceeded = false
  forEachRun(dados, dados.length, (sample, from, to) => {
    const value = Math.round(sample)
    if (Math.abs(sample - value) > INTEGER_TOLERANCE) naoInteiros += to - from
    if (value <= 0 || found.has(value)) return
    exceeded = found.size === TETO_CLASSES_BRUTAS
    if (exceeded) return false
    found.add(value)
  })
  const valores = [...found].sort((a, b) => a - b)
  return {
    ehRotulos: !exceeded && naoInteiros === 0 && valores.length >= 1 && valores.length <= 255,
    distintos: valores.length,
    naoInteiros,
    maximo: valores.at(-1) ?? 0,
    valores,
  }
}

/** Gives each stretch of equal finite samples, until the visitor answers false. In label maps stretches are long. */
function forEachRun(dados: Samples, n: number, visit: (sample: number, from: number, to: number) => unknown) {
  let from = 0
  while (from < n) {
    const sample = dados[from]!
    let to = from + 1
    while (to < n && dados[to] === sample) to++
    if (Number.isFinite(sample) && visit(sample, from, to) === false) return
    from = to
  }
}

interface Source {
  dims: Triple
  pixDims: Triple
  dados: Samples
}

/** Makes a model's output a segmentation that can be corrected: locked, named, and with its lesions apart. */
export function sobreposicaoParaSegmentos(
  { dims, pixDims, dados }: Source,
  tabela: LabelTable | null,
  caminho: string,
): MaskProposal {
  const estado = criarSegmentacao(dims, pixDims)
  const { rotulos } = estado
  const n = Math.min(rotulos.length, dados.length)
  const voxels = countValues(dados, n)
  const { classes, desconhecidos, descartados } = classesOf([...voxels.keys()], tabela)
  const ids = new Map(classes.map(({ valor, id }) => [valor, id]))
  forEachRun(dados, n, (sample, from, to) => {
    const id = ids.get(Math.round(sample))
    if (id) rotulos.fill(id, from, to)
  })

  const taken = new Set(ids.values())
  const lesioned = classes.find(({ valor }) => valor === tabela?.rotuloPorLesao)
  const lesions = lesioned
    ? splitLesions(estado, lesioned.id, () => freeId(taken))
    : { ids: [], lesoesAgrupadas: 0 }
  const lesionsOf = (one: ProposalClass) => (one === lesioned ? lesions.ids : [])
  const segmentos = segmentsOf(classes, lesionsOf, tabela)
  estado.segmentos = [...segmentos]
  return {
    estado,
    segmentos,
    tabela,
    caminho,
    semTotal: segmentos.some(({ contem }) => contem.length > 0),
    desconhecidos,
    descartados,
    voxelsDescartados: descartados.reduce((sum, value) => sum + voxels.get(value)!, 0),
    lesoesAgrupadas: lesions.lesoesAgrupadas,
    proposta: rotulos.slice(),
  }
}

/** How many voxels each label has, as long as there are not too many kinds. */
function countValues(dados: Samples, n: number): Map<number, number> {
  const voxels = new Map<number, number>()
  forEachRun(dados, n, (sample, from, to) => {
    const value = Math.round(sample)
    const before = voxels.get(value)
    if (value > 0 && (before !== undefined || voxels.size < TETO_CLASSES_BRUTAS)) {
      voxels.set(value, (before ?? 0) + to - from)
    }
  })
  return voxels
}

interface ProposalClass extends LabelItem {
  id: number
}

/** The table's classes first, in its order, then what it doesn't know. A value keeps itself as id when it can. */
function classesOf(present: number[], tabela: LabelTable | null) {
  const known = (tabela?.itens ?? []).filter(({ valor }) => present.includes(valor))
  const desconhecidos = present
    .filter((value) => !known.some(({ valor }) => valor === value))
    .sort((a, b) => a - b)
  const items: LabelItem[] = [
    ...known,
    ...desconhecidos.map((valor) => ({ valor, chave: 'rotulos.desconhecido' as const })),
  ]
  const taken = new Set<number>()
  const classes: ProposalClass[] = []
  const descartados: number[] = []
  for (const item of items) {
    const id = item.valor <= 255 && !taken.has(item.valor) ? item.valor : freeId(taken)
    taken.add(id)
    if (id) classes.push({ ...item, id })
    else descartados.push(item.valor)
  }
  return { classes, desconhecidos, descartados }
}

/** The lowest that isn't taken, taken by this; 0 when none is left. */
function freeId(taken: Set<number>): number {
  for (let id = 1; id <= 255; id++) if (!taken.has(id) && taken.add(id)) return id
  return 0
}

/** Gives the largest pieces of a class labels of their own. Answers these, the largest piece's first. */
function splitLesions({ rotulos, dims }: SegmentationState, id: number, nextId: () => number) {
  const ids: number[] = []
  let lesoesAgrupadas = 0
  aroundSegment(rotulos, dims, id, undefined, [0, 0, 0], (labels, size) => {
    const { marca, tamanhos } = rotularComponentes(labels, size, id, 26)
    const labelOf = new Uint8Array(tamanhos.length + 1)
    const bySize = [...tamanhos.keys()].sort((a, b) => tamanhos[b]! - tamanhos[a]!)
    for (const piece of bySize) {
      const own = ids.length < MAX_LESOES ? nextId() : 0
      if (own) ids.push(own)
      else lesoesAgrupadas++
      labelOf[piece + 1] = own || id
    }
    for (let i = 0; i < marca.length; i++) if (marca[i]) labels[i] = labelOf[marca[i]!]!
  })
  return { ids, lesoesAgrupadas }
}

function segmentsOf(
  classes: ProposalClass[],
  lesionsOf: (one: ProposalClass) => number[],
  tabela: LabelTable | null,
): ProposalSegment[] {
  let colours = 0
  const contained = new Set(tabela?.sobrepostos ? classes.flatMap(({ contem = [] }) => contem) : [])
  return classes.flatMap((one) => {
    const { id, valor, chave } = one
    const lesions = lesionsOf(one)
    const inside = (one.contem ?? []).flatMap(
      (value) => classes.find((other) => other.valor === value)?.id ?? [],
    )
    const contem = [...inside, ...lesions]
    const whole: ProposalSegment = {
      id,
      nome: t(chave, { valor }),
      cor: one.cor ?? corDaProposta(colours++),
      visivel: true,
      bloqueado: true,
      sobreposto: contem.length > 0 || contained.has(valor),
      contem,
    }
    return [
      whole,
      ...lesions.map((lesion, i): ProposalSegment => {
        const nome = t('mascara.segmento.lesao', { n: i + 1 })
        return { ...whole, id: lesion, nome, cor: corDaProposta(colours++), sobreposto: false, contem: [] }
      }),
    ]
  })
}

/** When the colours are used up they come again, first lighter, then darker: dozens of lesions can be told apart. */
function corDaProposta(before: number): string {
  const colour = CORES_PROPOSTA[before % CORES_PROPOSTA.length]!
  const round = Math.floor(before / CORES_PROPOSTA.length) % 3
  if (round === 0) return colour
  const shade = corParaRgb(colour).map((channel) => Math.round((channel + (round === 1 ? 255 : 0)) / 2))
  return `#${shade.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}

/** A segment as it is now, with the volume of those inside it. */
export interface ProposalRow extends Segment {
  /** null for one that a person has added. */
  proposto: ProposalSegment | null
  voxels: number
  volumeMm3: number
}

export function linhasDaProposta(
  segmentos: readonly Segment[],
  propostos: readonly ProposalSegment[],
  estatisticas: readonly LabelStatistics[],
): ProposalRow[] {
  return segmentos.map((segment) => {
    const proposto = propostos.find(({ id }) => id === segment.id) ?? null
    const counted = new Set([segment.id, ...(proposto?.contem ?? [])])
    const inside = estatisticas.filter(({ id }) => counted.has(id))
    return {
      ...segment,
      proposto,
      voxels: inside.reduce((sum, { voxels }) => sum + voxels, 0),
      volumeMm3: inside.reduce((sum, { volumeMm3 }) => sum + volumeMm3, 0),
    }
  })
}
