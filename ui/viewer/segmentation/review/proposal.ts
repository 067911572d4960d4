import type { Triple } from '../../../../shared/imaging'
import { t } from '../../../shell'
import { corParaRgb, type Segment } from '../../kit'
import { aroundSegment } from '../algorithms/around'
import { rotularComponentes } from '../algorithms/components'
import { criarSegmentacao, type SegmentationState } from '../algorithms/labels'
import { countValues, forEachRun, freeId, idsOf, isWhole, writeLabels } from '../algorithms/reading'
import { type LabelStatistics, measureOf } from '../algorithms/statistics'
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
const MAX_LESIONS = 32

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
    if (!isWhole(sample)) naoInteiros += to - from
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

interface Source {
  dims: Triple
  pixDims: Triple
  dados: Samples
}

/** A segment and its lesions: what becomes of it becomes of them. */
export function withLesions(segmentos: readonly Segment[], id: number): number[] {
  return [id, ...segmentos.filter(({ classe }) => classe === id).map((lesion) => lesion.id)]
}

/** A segment and those inside it: as proposed, and the lesions that any of them was parted into since. */
export function withInner(
  segmentos: readonly Segment[],
  proposals: readonly ProposalSegment[],
  id: number,
): number[] {
  const { contem = [] } = proposals.find((one) => one.id === id) ?? {}
  return [...new Set([id, ...contem].flatMap((one) => withLesions(segmentos, one)))]
}

/** Makes a model's output a segmentation that can be corrected: locked, named, and with its lesions apart. */
export function sobreposicaoParaSegmentos(
  { dims, pixDims, dados }: Source,
  tabela: LabelTable | null,
  caminho: string,
): MaskProposal {
  const estado = criarSegmentacao(dims, pixDims)
  const { rotulos } = estado
  const voxels = countValues(dados, rotulos.length, TETO_CLASSES_BRUTAS)
  const present = [...voxels.keys()].filter((value) => value > 0)
  const { classes, desconhecidos, descartados } = classesOf(present, tabela)
  writeLabels(dados, new Map(classes.map(({ valor, id }) => [valor, id])), rotulos)

  const taken = new Set(classes.map(({ id }) => id))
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

interface ProposalClass extends LabelItem {
  id: number
}

/** The table's classes first, in its order, then what it doesn't know. */
function classesOf(present: number[], tabela: LabelTable | null) {
  const known = (tabela?.itens ?? []).filter(({ valor }) => present.includes(valor))
  const desconhecidos = present
    .filter((value) => !known.some(({ valor }) => valor === value))
    .sort((a, b) => a - b)
  const items: LabelItem[] = [
    ...known,
    ...desconhecidos.map((valor) => ({ valor, chave: 'rotulos.desconhecido' as const })),
  ]
  const ids = idsOf(items.map(({ valor }) => valor))
  return {
    classes: items.flatMap((item): ProposalClass[] => {
      const id = ids.get(item.valor)
      return id ? [{ ...item, id }] : []
    }),
    desconhecidos,
    descartados: items.map(({ valor }) => valor).filter((valor) => !ids.has(valor)),
  }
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
      const own = ids.length < MAX_LESIONS ? nextId() : 0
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
      valor,
      nome: t(chave, { valor }),
      cor: one.cor ?? proposalColour(colours++),
      visivel: true,
      bloqueado: true,
      sobreposto: contem.length > 0 || contained.has(valor),
      contem,
    }
    return [
      whole,
      ...lesions.map((lesion, i): ProposalSegment => {
        const nome = t('mascara.segmento.lesao', { n: i + 1 })
        return {
          ...whole,
          id: lesion,
          classe: id,
          nome,
          cor: proposalColour(colours++),
          sobreposto: false,
          contem: [],
        }
      }),
    ]
  })
}

/** When the colours are used up they come again, first lighter, then darker: dozens of lesions can be told apart. */
function proposalColour(before: number): string {
  const colour = CORES_PROPOSTA[before % CORES_PROPOSTA.length]!
  const round = Math.floor(before / CORES_PROPOSTA.length) % 3
  if (round === 0) return colour
  const shade = corParaRgb(colour).map((channel) => Math.round((channel + (round === 1 ? 255 : 0)) / 2))
  return `#${shade.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}

/** A segment as it is now, with the volume of those inside it. */
export interface ProposalRow extends Segment {
  /** null for one that a person has added. */
  proposed: ProposalSegment | null
  voxels: number
  volumeMm3: number
}

export function linhasDaProposta(
  segmentos: readonly Segment[],
  proposals: readonly ProposalSegment[],
  estatisticas: readonly LabelStatistics[],
): ProposalRow[] {
  return segmentos.map((segment) => {
    const proposed = proposals.find(({ id }) => id === segment.id) ?? null
    const counted = withInner(segmentos, proposals, segment.id)
    return { ...segment, proposed, ...measureOf(estatisticas, counted) }
  })
}
