import { csvCell } from '../../shared/csv'
import { withoutEnding } from '../../shared/files'
import { areOne, areOthers, type Named, namedIn } from '../../shared/people-in-names'
import { baseName, dirName } from '../shell'
import { agree, differ, type Telling, tellingWords } from './telling-words'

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
  telling: Telling
}

/**
 * Pairs files by their names, then by whom they name, and those whose names don't decide by their order. Files that name
 * different people are never paired.
 */
export function emparelhar(predictions: string[], references: string[]): PairingResult {
  const partners = new Map<string, ValidationPair>()
  const telling = tellingWords(predictions, references, chaveDeEmparelhamento)
  const caseOf = (path: string): CaseFile => ({
    path,
    key: chaveDeEmparelhamento(path),
    person: namedIn(path),
    telling: telling.get(path)!,
  })
  let alone = predictions.map(caseOf)
  let free = references.map(caseOf)
  const join = (one: CaseFile, other: CaseFile, porNome: boolean) => {
    partners.set(one.path, { predicao: one.path, referencia: other.path, porNome })
    alone = alone.filter((each) => each !== one)
    free = free.filter((each) => each !== other)
  }
  // Once words have told whose some files are, they tell it of all.
  let isTold = false
  const mayBelong: Fits = (one, other) =>
    !areOthers(one.person, other.person) && !(isTold ? sayOthers(one, other) : haveOtherCodes(one, other))
  /** Pairs files that fit nobody else's. */
  const joinOnly = (belong: Fits, porNome: Fits) => {
    const belongs: Fits = (one, other) => belong(one, other) && mayBelong(one, other)
    for (const one of alone) {
      const [other, ...more] = free.filter((each) => belongs(one, each))
      if (other && more.length === 0 && !alone.some((each) => each !== one && belongs(each, other)))
        join(one, other, porNome(one, other))
    }
  }
  const joinInOrder = (belong: Fits) => {
    for (const one of alone) {
      const other = free.find((each) => belong(one, each) && mayBelong(one, each))
      if (other) join(one, other, false)
    }
  }

  joinOnly(haveSameWords, () => true)
  isTold = [...partners.keys()].some((path) => telling.get(path)!.sure.length > 0)
  joinOnly(sayNoOther, () => true)
  joinOnly(isSameCase, (one, other) => (one.key !== '' || one.person !== null) && saySame(one, other))
  joinOnly((one, other) => areOne(one.person, other.person), saySame)
  joinInOrder(isSameCase)
  const unnumbered = alone.length
  joinOnly(haveSameNumber, haveSameNumber)
  const numbersCount = alone.length < unnumbered
  // Where names told it of most, whoever is left lacks a mask.
  if (partners.size < MOST * Math.min(predictions.length, references.length))
    joinInOrder((one, other) => !(numbersCount && areNumbered(one, other)))
  return {
    pares: predictions.flatMap((path) => partners.get(path) ?? []),
    predicoesSozinhas: alone.map(({ path }) => path),
    referenciasSozinhas: free.map(({ path }) => path),
  }
}

const MOST = 0.75

type Fits = (prediction: CaseFile, reference: CaseFile) => boolean

const haveSameWords: Fits = (one, other) =>
  one.telling.words.length > 0 && one.telling.words.join(' ') === other.telling.words.join(' ')

const tellsCase = ({ telling: { sure, visits } }: CaseFile) => sure.length + visits.length > 0
const sayNoOther: Fits = (one, other) =>
  tellsCase(one) && tellsCase(other) && agree(one.telling.words, other.telling.words)

const sayOthers: Fits = (one, other) => differ(one.telling.sure, other.telling.sure)
const haveOtherNumbers: Fits = (one, other) => differ(one.telling.numbers, other.telling.numbers)

/** A single digit may count anything, and "img07" may be "label19". */
const haveOtherCodes: Fits = (one, other) =>
  haveOtherNumbers(one, other) &&
  one.telling.hasCode &&
  other.telling.hasCode &&
  !(areNumbered(one, other) && one.person?.letters !== other.person?.letters)

/** Such as the visit, the side or the kind of scan. */
const saySame: Fits = ({ telling }, other) =>
  (['numbers', 'visits', 'inName'] as const).every((what) => !differ(telling[what], other.telling[what]))

const isSameCase: Fits = (one, other) => one.key === other.key

/** "img07" and "label07" have words for what they are, and a number for the case. */
const areNumbered: Fits = (...both) =>
  both.every(({ key, person }) => person?.isWord && key.includes(person.code.toLowerCase()))
const haveSameNumber: Fits = (one, other) =>
  areNumbered(one, other) && one.person?.forms.at(-1) === other.person?.forms.at(-1)

/** How many pairs only the order of the files made. */
export function countByOrder(pares: ValidationPair[]): number {
  return pares.filter(({ porNome }) => !porNome).length
}

/** The files' names, with as many folders as it takes to tell all apart, such as "001/pred.nii". */
export function namesApart(paths: string[], nameOf: (path: string) => string = baseName): string[] {
  const files = new Set(paths).size
  for (let folders = 0; ; folders++) {
    const names = paths.map((path) => {
      const above = path.split(/[/\\]/).slice(0, -1)
      return [...above.slice(Math.max(0, above.length - folders)), nameOf(path)].join('/')
    })
    if (new Set(names).size === files || folders === MAX_FOLDERS) return names
  }
}

const MAX_FOLDERS = 4

/** The pairs as the table that the analysis reads, which names those that are left out. */
export function tabelaDePares(pares: ValidationPair[], alone: Partial<ValidationPair>[] = []): string {
  const doubtful = countByOrder(pares) > 0
  const all: Partial<ValidationPair>[] = [...pares, ...alone]
  const names = namesApart(
    all.map(({ referencia, predicao = '' }) => referencia ?? predicao),
    (path) => chaveDeEmparelhamento(path) || baseName(path),
  )
  const rows = all.map(({ referencia = '', predicao = '', porNome }, i) => [
    names[i]!,
    referencia,
    predicao,
    ...(doubtful ? [porNome === undefined ? '' : porNome ? 'nome' : 'ordem'] : []),
  ])
  const columns = [...COLUNAS_DA_TABELA, ...(doubtful ? [COLUNA_DE_COMO] : [])]
  return [columns, ...rows].map((row) => `${row.map(csvCell).join(',')}\n`).join('')
}

/** It lies beside the first reference. */
export function caminhoDaTabelaDePares(pares: ValidationPair[], modelId: string, time = new Date()): string {
  const stamp = time.toISOString().replace(/[-:]|\.\d+Z$/g, '')
  return `${dirName(pares[0]?.referencia)}/${modelId}-${stamp}${SUFIXO_DA_TABELA}`
}
