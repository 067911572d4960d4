import type { TextKey } from '../../../../shared/i18n'
import { baseName } from '../../../shell'

/** What the values of a model's output stand for. */
export interface LabelTable {
  /** Id of the model in the catalogue. */
  modelo: string
  /** Whether structures lie inside others. */
  sobrepostos: boolean
  /** The value whose separate pieces are lesions of their own. */
  rotuloPorLesao?: number
  /** In the order in which the segments are listed. */
  itens: LabelItem[]
}

export interface LabelItem {
  valor: number
  /** The structure's name. */
  chave: TextKey
  /** Values of the structures inside it. */
  contem?: number[]
  cor?: string
}

// Voxels carry one value each: the whole tumour is everything that has one, the core what lies in it.
const TABELA_BRATS: LabelTable = {
  modelo: 'brats-glioma',
  sobrepostos: true,
  itens: [
    { valor: 2, chave: 'rotulos.brats.wt', contem: [1, 4], cor: '#38bdf8' },
    { valor: 1, chave: 'rotulos.brats.tc', contem: [4], cor: '#f59e0b' },
    { valor: 4, chave: 'rotulos.brats.et', cor: '#ef4444' },
  ],
}

/** The numbers are those of FreeSurfer's colour table. */
const VALORES_WMH_SYNTHSEG = [
  0, 2, 3, 4, 7, 8, 10, 11, 12, 13, 14, 15, 16, 17, 18, 24, 26, 28, 41, 42, 43, 46, 47, 49, 50, 51, 52, 53,
  54, 58, 60, 77, 85,
] as const
const ROTULO_WMH = 77

const TABELA_WMH_SYNTHSEG: LabelTable = {
  modelo: 'wmh-synthseg',
  sobrepostos: false,
  rotuloPorLesao: ROTULO_WMH,
  itens: VALORES_WMH_SYNTHSEG.map((valor) => ({ valor, chave: `rotulos.wmh_synthseg.${valor}` })),
}

/** The same model's mask of lesions alone. */
const TABELA_WMH_LESOES: LabelTable = {
  modelo: 'wmh-synthseg',
  sobrepostos: false,
  rotuloPorLesao: 1,
  itens: [{ valor: 1, chave: `rotulos.wmh_synthseg.${ROTULO_WMH}` }],
}

const STROKE_TABLE: LabelTable = {
  modelo: 'synthstroke',
  sobrepostos: false,
  rotuloPorLesao: 5,
  itens: ([5, 1, 2, 3, 4] as const).map((valor) => ({ valor, chave: `rotulos.synthstroke.${valor}` })),
}

/** The same model's mask of lesions alone. */
const STROKE_LESIONS_TABLE: LabelTable = {
  modelo: 'synthstroke',
  sobrepostos: false,
  rotuloPorLesao: 1,
  itens: [{ valor: 1, chave: 'rotulos.synthstroke.5' }],
}

/** The metastasis counts as the lesion, not the oedema around it. */
const TABELA_AURORA: LabelTable = {
  modelo: 'aurora',
  sobrepostos: false,
  rotuloPorLesao: 2,
  itens: ([0, 1, 2] as const).map((valor) => ({ valor, chave: `rotulos.aurora.${valor}` })),
}

const SCLEROSIS_TABLE: LabelTable = {
  modelo: 'lst-ai',
  sobrepostos: false,
  rotuloPorLesao: 1,
  itens: [{ valor: 1, chave: 'rotulos.lst_ai.1' }],
}

const SYNTHSTRIP_TABLE: LabelTable = {
  modelo: 'synthstrip',
  sobrepostos: false,
  itens: [{ valor: 1, chave: 'rotulos.synthstrip.1' }],
}

/** The file names by which the outputs of the models' cards are known. */
const RECONHECIMENTO: [name: RegExp, table: LabelTable][] = [
  [/(glioma|brats)[-_]?rotulos/i, TABELA_BRATS],
  [/wmh[-_]?segmenta/i, TABELA_WMH_SYNTHSEG],
  [/wmh[-_]?lesoes/i, TABELA_WMH_LESOES],
  [/(^|[-_])avc[-_]segmentacao/i, STROKE_TABLE],
  [/(^|[-_])avc[-_]lesoes/i, STROKE_LESIONS_TABLE],
  [/aurora[-_]?rotulos/i, TABELA_AURORA],
  [/(^|[-_])em[-_]lesoes/i, SCLEROSIS_TABLE],
  [/synthstrip[-_]mas[ck]/i, SYNTHSTRIP_TABLE],
]

/** None when the file holds a value that the table of its name doesn't know. */
export function reconhecerTabelaDeRotulos(path: string, valores: number[] = []): LabelTable | null {
  const name = baseName(path.trim())
  const table = RECONHECIMENTO.find(([pattern]) => pattern.test(name))?.[1]
  const known = (value: number) => value === 0 || table!.itens.some(({ valor }) => valor === value)
  return table && valores.every(known) ? table : null
}
