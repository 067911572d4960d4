import { csvCell } from '../../shared/csv'
import { withoutEnding } from '../../shared/files'
import { areOthers, type Named, namedIn, visitOf } from '../../shared/people-in-names'
import { baseName, dirName } from '../shell'
import { casesOf } from './case-words'
import { momentIn, withDays } from './moments'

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
  /** The number of its visit. */
  visit: string | undefined
  moment: string | undefined
  words: string[]
}

/**
 * Two files are a pair by their names if these tell one case and no other visit, and have more in common with each other than with any other
 * file's. The others are paired by their order, unless the names told it of most: then whoever is left lacks a mask. Files that name different
 * people are never paired.
 */
export function emparelhar(predictions: string[], references: string[]): PairingResult {
  const partners = new Map<string, ValidationPair>()
  const cases = casesOf([predictions, references], chaveDeEmparelhamento)
  const read = (paths: string[], keys: string[]): CaseFile[] =>
    paths.map((path, i) => ({
      path,
      case: keys[i]!,
      person: namedIn(path),
      visit: /\d+$/.exec(visitOf(path) ?? '')?.[0],
      moment: momentIn(chaveDeEmparelhamento(path)) ?? momentIn(visitOf(path) ?? ''),
      words: [...new Set([`case ${keys[i]}`, ...keys[i]!.split('/'), ...wordsIn(path)])],
    }))
  let alone = read(predictions, cases[0])
  let free = read(references, cases[1])
  const join = (partnerOf: (one: CaseFile) => CaseFile | undefined, porNome: boolean) => {
    for (const one of alone) {
      const other = partnerOf(one)
      if (!other) continue
      partners.set(one.path, { predicao: one.path, referencia: other.path, porNome })
      free = free.filter((each) => each !== other)
    }
    alone = alone.filter(({ path }) => !partners.has(path))
  }
  const areOneCase = (one: CaseFile, other: CaseFile) => one.case !== '' && one.case === other.case
  const mayBelong = (one: CaseFile, other: CaseFile) => !areOthers(one.person, other.person)
  const differ = (one: string | undefined, other: string | undefined) => one && other && one !== other

  const nearest = nearestOf(alone, free)
  const nearestBack = nearestOf(free, alone)
  join((one) => {
    const other = nearest.get(one)
    if (!other || nearestBack.get(other) !== one || !areOneCase(one, other)) return undefined
    return differ(one.visit, other.visit) || differ(one.moment, other.moment) ? undefined : other
  }, true)
  join((one) => free.find((other) => areOneCase(one, other) && mayBelong(one, other)), false)
  if (partners.size < MOST * Math.min(predictions.length, references.length))
    join((one) => free.find((other) => mayBelong(one, other)), false)
  return {
    pares: predictions.flatMap((path) => partners.get(path) ?? []),
    predicoesSozinhas: alone.map(({ path }) => path),
    referenciasSozinhas: free.map(({ path }) => path),
  }
}

const MOST = 0.75

/** What a file's folders and its name say. "ses-02" is one word, as is a day. */
function wordsIn(path: string): string[] {
  const text = withDays(`${dirName(path)}/${chaveDeEmparelhamento(path)}`.toLowerCase())
  const words = text.match(/\p{L}+[-_ ]\d+(?![\d\p{L}])|[\p{L}\d]+/gu) ?? []
  return words.map((word) => word.replace(/[-_ ]/, '').replace(/(?<!\d)0+(?=\d)/, ''))
}

/** The one of the others that each file has most words in common with, where there is only one. */
function nearestOf(files: CaseFile[], others: CaseFile[]): Map<CaseFile, CaseFile> {
  const having = new Map<string, number[]>()
  for (const [i, { words }] of others.entries())
    for (const word of words) having.get(word)?.push(i) ?? having.set(word, [i])
  const nearest = new Map<CaseFile, CaseFile>()
  for (const file of files) {
    const shared = new Uint16Array(others.length)
    for (const word of file.words) for (const i of having.get(word) ?? []) shared[i]!++
    let most = -1
    for (const [i, other] of others.entries()) {
      if (shared[i]! < most || areOthers(file.person, other.person)) continue
      if (shared[i] === most) nearest.delete(file)
      else nearest.set(file, other)
      most = shared[i]!
    }
  }
  return nearest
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
