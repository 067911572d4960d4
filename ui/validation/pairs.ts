import { csvCell } from '../../shared/csv'
import { withoutEnding } from '../../shared/files'
import { areOthers, type Named, namedIn, visitOf } from '../../shared/people-in-names'
import { baseName, dirName } from '../shell'
import { casesOf } from './case-words'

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
  case: string
  person: Named | null
  visit: string | undefined
  /** What its name and folders say beside numbers. */
  words: Set<string>
}

/**
 * Pairs the files of one case, as the names and folders of both lists tell it, and the others by their order, unless the names told it of
 * most: then whoever is left lacks a mask. Files that name different people or visits are never paired.
 */
export function emparelhar(predictions: string[], references: string[]): PairingResult {
  const partners = new Map<string, ValidationPair>()
  const cases = casesOf([predictions, references], chaveDeEmparelhamento)
  const read = (paths: string[], keys: string[]): CaseFile[] =>
    paths.map((path, i) => ({
      path,
      case: keys[i]!,
      person: namedIn(path),
      visit: visitOf(path),
      words: wordsIn(path),
    }))
  let alone = read(predictions, cases[0])
  let free = read(references, cases[1])
  const [predicted, drawn] = [alone, free]
  /** A "baseline" may be no partner of "12m" where there is a "12m", too. */
  const isNearest = (one: CaseFile, other: CaseFile) => {
    const shared = inCommon(one, other)
    return (
      drawn.every((each) => areOthers(one.person, each.person) || inCommon(one, each) <= shared) &&
      predicted.every((each) => areOthers(each.person, other.person) || inCommon(each, other) <= shared)
    )
  }
  const isSameVisit = (one: CaseFile, other: CaseFile) =>
    (one.visit ?? other.visit) === (other.visit ?? one.visit)
  // Where the lists have none in common, V1 and V2 may be versions.
  const haveSeveral = (files: CaseFile[]) =>
    new Set(files.map(({ person }) => person?.code)).size < files.length
  const haveVisits =
    (haveSeveral(alone) || haveSeveral(free)) &&
    alone.some(({ visit }) => visit && free.some((each) => each.visit === visit))
  const mayBelong = (one: CaseFile, other: CaseFile) =>
    !areOthers(one.person, other.person) && (!haveVisits || isSameVisit(one, other))
  const joinInOrder = (belong: (one: CaseFile, other: CaseFile) => boolean) => {
    const countOf = (files: CaseFile[], one: CaseFile) => files.filter((each) => belong(one, each)).length
    const isOnly = new Map(alone.map((one) => [one, countOf(free, one) === 1 && countOf(alone, one) === 1]))
    for (const one of alone) {
      const other = free.find((each) => belong(one, each) && mayBelong(one, each))
      if (!other) continue
      const isCase = one.case !== '' && one.case === other.case
      const porNome = isCase && isSameVisit(one, other) && isOnly.get(one)! && isNearest(one, other)
      partners.set(one.path, { predicao: one.path, referencia: other.path, porNome })
      free = free.filter((each) => each !== other)
    }
    alone = alone.filter(({ path }) => !partners.has(path))
  }
  joinInOrder((one, other) => one.case !== '' && one.case === other.case)
  if (partners.size < MOST * Math.min(predictions.length, references.length)) joinInOrder(() => true)
  return {
    pares: predictions.flatMap((path) => partners.get(path) ?? []),
    predicoesSozinhas: alone.map(({ path }) => path),
    referenciasSozinhas: free.map(({ path }) => path),
  }
}

const MOST = 0.75

function wordsIn(path: string): Set<string> {
  const text = `${dirName(path)}/${chaveDeEmparelhamento(path)}`
  return new Set(text.toLowerCase().match(/\d*\p{L}[\p{L}\d]*/gu))
}

function inCommon(one: CaseFile, other: CaseFile): number {
  return [...one.words].filter((word) => other.words.has(word)).length
}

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
