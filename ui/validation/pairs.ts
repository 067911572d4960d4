import { csvCell } from '../../shared/csv'
import { withoutEnding } from '../../shared/files'
import { areOne, areOthers, type Named, namedIn, visitOf } from '../../shared/people-in-names'
import { baseName, dirName } from '../shell'

/** The words at the end of a file's name that say what it is, not whose. */
const SUFIXOS_DE_PAPEL = [
  ...['seg', 'mask', 'mascara', 'label', 'labels', 'rotulos', 'pred', 'predicao', 'prediction', 'auto'],
  ...['modelo', 'model', 'ref', 'referencia', 'reference', 'manual', 'gt', 'groundtruth', 'truth'],
  // A mask that is revised again gets a number.
  ...['revisada(?:-\\d+)?', 'revisao', 'corrigida'],
  // What cards write ends in the model or method and what it is: "-wmh-lesoes", "_desc-synthstrip_mask".
  ...[
    'lesao',
    'lesoes',
    'lesion',
    'lesions',
    'segmentacao',
    'segmentation',
    'metastases',
    'tumor-inteiro',
    'nucleo',
    'realce',
  ],
  ...['wmh', 'avc', 'em', 'glioma', 'aurora', 'encefalo', 'synthstrip', 'limiar', 'tecido', 'desc-[a-z0-9]+'],
]
const ROLE = new RegExp(`[_ -](?:${SUFIXOS_DE_PAPEL.join('|')})$`, 'i')

const SUFIXO_DA_TABELA = '-pares-validacao.csv'
export const COLUNAS_DA_TABELA = ['exame', 'referencia', 'predicao'] as const
/** Only where some pair was made by the order of the files: the analysis then says so. */
const COLUNA_DE_COMO = 'par_feito_por'

export interface ValidationPair {
  predicao: string
  referencia: string
  /** Their names say that both are of one case; else only their places in the lists do. */
  porNome: boolean
}

export interface PairingResult {
  pares: ValidationPair[]
  predicoesSozinhas: string[]
  referenciasSozinhas: string[]
}

/** What a file's name says of the case: "sub-01_T1w_seg.nii.gz" is "sub-01_t1w". */
export function chaveDeEmparelhamento(path: string): string {
  let name = withoutEnding(baseName(path))
  while (ROLE.test(name)) name = name.replace(ROLE, '')
  return name.toLowerCase()
}

interface CaseFile {
  path: string
  key: string
  person: Named | null
  visit: string | undefined
}

/**
 * Pairs files by their names, then by whom they name, and those whose names don't decide by their order. Files that name
 * different people are never paired.
 */
export function emparelhar(predictions: string[], references: string[]): PairingResult {
  const partners = new Map<string, ValidationPair>()
  let alone = predictions.map(caseOf)
  let free = references.map(caseOf)
  const join = (one: CaseFile, other: CaseFile, porNome: boolean) => {
    partners.set(one.path, { predicao: one.path, referencia: other.path, porNome })
    alone = alone.filter((each) => each !== one)
    free = free.filter((each) => each !== other)
  }
  /** Pairs files that fit nobody else's. */
  const joinOnly = (belong: Fits, porNome: Fits) => {
    for (const one of alone) {
      const [other, ...more] = free.filter((each) => belong(one, each))
      if (other && more.length === 0 && !alone.some((each) => each !== one && belong(each, other)))
        join(one, other, porNome(one, other))
    }
  }
  const joinInOrder = (belong: Fits) => {
    for (const one of alone) {
      const other = free.find((each) => belong(one, each))
      if (other) join(one, other, false)
    }
  }

  joinOnly(isSameCase, ({ key, person }) => key !== '' || person !== null)
  // The other visit of the same person may be the one without a reference.
  joinOnly((one, other) => areOne(one.person, other.person) && saySame(one, other), saySame)
  joinOnly(isSameVisit, isSameVisit)
  joinOnly((one, other) => areOne(one.person, other.person), saySame)
  joinInOrder(isSameCase)
  const unnumbered = alone.length
  joinOnly(haveSameNumber, haveSameNumber)
  const numbersCount = alone.length < unnumbered
  joinInOrder(
    (one, other) => !areOthers(one.person, other.person) && !(numbersCount && areNumbered(one, other)),
  )
  return {
    pares: predictions.flatMap((path) => partners.get(path) ?? []),
    predicoesSozinhas: alone.map(({ path }) => path),
    referenciasSozinhas: free.map(({ path }) => path),
  }
}

type Fits = (prediction: CaseFile, reference: CaseFile) => boolean

function caseOf(path: string): CaseFile {
  return { path, key: chaveDeEmparelhamento(path), person: namedIn(path), visit: visitOf(path) }
}

const isSameCase: Fits = (one, other) => one.key === other.key && !areOthers(one.person, other.person)

const isSameVisit: Fits = (one, other) =>
  one.visit !== undefined && one.visit === other.visit && areOne(one.person, other.person)

/** "img07" and "label07" have words for what they are, and a number for the case. */
const areNumbered: Fits = (...both) =>
  both.every(({ key, person }) => person?.isWord && key.includes(person.code.toLowerCase()))
const haveSameNumber: Fits = (one, other) =>
  areNumbered(one, other) && one.person?.forms.at(-1) === other.person?.forms.at(-1)

/** Beside the person one name may say more than the other, but not something else, such as another visit. */
const saySame: Fits = (one, other) => {
  const own = wordsBesidePerson(one)
  const others = wordsBesidePerson(other)
  return own.every((word) => others.includes(word)) || others.every((word) => own.includes(word))
}

function wordsBesidePerson({ key, person, visit = '' }: CaseFile): string[] {
  // What is made from P05/V01/T1.nii is called P05_V01_T1.
  return `${key.replace(person?.code.toLowerCase() ?? '', '')}_${visit}`
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
}

/** How many pairs only the order of the files made. */
export function countByOrder(pares: ValidationPair[]): number {
  return pares.filter(({ porNome }) => !porNome).length
}

/** The pairs as the table that the analysis reads. */
export function tabelaDePares(pares: ValidationPair[]): string {
  const doubtful = countByOrder(pares) > 0
  const rows = pares.map(({ referencia, predicao, porNome }) => [
    chaveDeEmparelhamento(referencia) || baseName(referencia),
    referencia,
    predicao,
    ...(doubtful ? [porNome ? 'nome' : 'ordem'] : []),
  ])
  const columns = [...COLUNAS_DA_TABELA, ...(doubtful ? [COLUNA_DE_COMO] : [])]
  return [columns, ...rows].map((row) => `${row.map(csvCell).join(',')}\n`).join('')
}

/** It lies beside the first reference. */
export function caminhoDaTabelaDePares(pares: ValidationPair[], modelId: string, time = new Date()): string {
  const stamp = time.toISOString().replace(/[-:]|\.\d+Z$/g, '')
  return `${dirName(pares[0]?.referencia)}/${modelId}-${stamp}${SUFIXO_DA_TABELA}`
}
