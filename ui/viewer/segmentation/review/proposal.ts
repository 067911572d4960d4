import type { Chave } from '../../../../shared/i18n'
import type { Triple } from '../../../../shared/imaging'
import type { ReviewDecision } from '../../../../shared/rigor'
import { t } from '../../../shell'
import type { Segment } from '../../kit'
import { aroundSegment } from '../algorithms/around'
import { rotularComponentes } from '../algorithms/components'
import { criarSegmentacao, type SegmentationState } from '../algorithms/labels'
import { estatisticas, type LabelStatistics } from '../algorithms/statistics'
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
  origem: 'modelo' | 'manual'
  /** Whether its row counts voxels of others, or its voxels are counted in another's row. */
  sobreposto: boolean
  chaveRotulo: Chave
  /** The structure's name. */
  estrutura: string
  /** The value in the model's output. */
  rotuloOrigem: number
  /** Ids of the segments inside it. */
  contem: number[]
  /** 1 for the largest lesion. */
  lesao?: number
  decisao?: ReviewDecision
}

export interface MaskProposal {
  estado: SegmentationState
  /** As proposed; those of `estado` change. */
  segmentos: ProposalSegment[]
  tabela: LabelTable | null
  modeloId: string
  modeloTitulo: string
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

interface Model {
  modeloId: string
  modeloTitulo: string
  caminho?: string
}

/** Makes a model's output a segmentation that can be corrected: locked, named, and with its lesions apart. */
export function sobreposicaoParaSegmentos(
  { dims, pixDims, dados }: Source,
  tabela: LabelTable | null,
  { modeloId, modeloTitulo, caminho = '' }: Model,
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
  const segmentos = segmentsOf(classes, lesionsOf, tabela, modeloTitulo)
  estado.segmentos = [...segmentos]
  return {
    estado,
    segmentos,
    tabela,
    modeloId,
    modeloTitulo,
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
  modelo: string,
): ProposalSegment[] {
  let colours = 0
  const nextColour = () => CORES_PROPOSTA[colours++ % CORES_PROPOSTA.length]!
  const contained = new Set(tabela?.sobrepostos ? classes.flatMap(({ contem = [] }) => contem) : [])
  return classes.flatMap((one) => {
    const { id, valor, chave, cor } = one
    const estrutura = t(chave, { valor })
    const lesions = lesionsOf(one)
    const inside = (one.contem ?? []).flatMap(
      (value) => classes.find((other) => other.valor === value)?.id ?? [],
    )
    const contem = [...inside, ...lesions]
    const common = { visivel: true, bloqueado: true, origem: 'modelo', chaveRotulo: chave } as const
    const nameOf = (estrutura: string) => t('mascara.segmento.proposta', { estrutura, modelo })
    const whole: ProposalSegment = {
      ...common,
      id,
      nome: nameOf(estrutura),
      cor: cor ?? nextColour(),
      sobreposto: contem.length > 0 || contained.has(valor),
      estrutura,
      rotuloOrigem: valor,
      contem,
    }
    return [
      whole,
      ...lesions.map((lesion, i): ProposalSegment => {
        const name = t('mascara.segmento.lesao', { estrutura, n: i + 1 })
        return {
          ...common,
          id: lesion,
          nome: nameOf(name),
          cor: nextColour(),
          sobreposto: false,
          estrutura: name,
          rotuloOrigem: valor,
          contem: [],
          lesao: i + 1,
        }
      }),
    ]
  })
}

/** A segment with its volume, to which that of the segments inside it belongs. */
export interface ProposalRow extends ProposalSegment {
  /** Its own alone. */
  voxelsProprios: number
  voxels: number
  volumeMm3: number
}

export function linhasDaProposta(
  { rotulos, dims, pixDims }: SegmentationState,
  segmentos: readonly ProposalSegment[],
): ProposalRow[] {
  const byId = new Map(estatisticas(rotulos, dims, pixDims).map((one) => [one.id, one]))
  return segmentos.map((segment) => ({ ...segment, ...volumeDeSegmento(segment, byId) }))
}

export function volumeDeSegmento(
  { id, contem }: Pick<ProposalSegment, 'id' | 'contem'>,
  byId: ReadonlyMap<number, LabelStatistics>,
) {
  const counted = [id, ...contem].map((each) => byId.get(each))
  return {
    voxelsProprios: counted[0]?.voxels ?? 0,
    voxels: counted.reduce((sum, one) => sum + (one?.voxels ?? 0), 0),
    volumeMm3: counted.reduce((sum, one) => sum + (one?.volumeMm3 ?? 0), 0),
  }
}
