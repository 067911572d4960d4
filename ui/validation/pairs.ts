import { csvCell } from '../../shared/csv'
import { withoutEnding } from '../../shared/files'
import { baseName, dirName } from '../shell'

/** The words at the end of a file's name that say what it is, not whose. */
const SUFIXOS_DE_PAPEL = [
  ...['seg', 'mask', 'mascara', 'label', 'labels', 'rotulos', 'pred', 'predicao', 'prediction', 'auto'],
  ...['modelo', 'model', 'ref', 'referencia', 'reference', 'manual', 'gt', 'groundtruth', 'truth'],
  // A mask that is revised again gets a number.
  ...['revisada(?:-\\d+)?', 'revisao', 'corrigida'],
]
const ROLE = new RegExp(`[_-](?:${SUFIXOS_DE_PAPEL.join('|')})$`, 'i')

const SUFIXO_DA_TABELA = '-pares-validacao.csv'
export const COLUNAS_DA_TABELA = ['exame', 'referencia', 'predicao'] as const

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

/**
 * Pairs files by their names, and those whose names don't decide by their order. Files that share a name with others
 * stay among these.
 */
export function emparelhar(predictions: string[], references: string[]): PairingResult {
  const known = byCase(predictions)
  const free = byCase(references)
  const partners = new Map<string, ValidationPair>()
  const join = (predicao: string, referencia: string, porNome: boolean) =>
    partners.set(predicao, { predicao, referencia, porNome })

  for (const [key, own] of known) {
    const theirs = free.get(key) ?? []
    const porNome = key !== '' && own.length === 1 && theirs.length === 1
    for (const [i, referencia] of theirs.slice(0, own.length).entries()) join(own[i]!, referencia, porNome)
  }
  const taken = () => new Set(Array.from(partners.values(), ({ referencia }) => referencia))
  const left = (paired: Set<string>) => references.filter((path) => !paired.has(path))
  const alone = predictions.filter((path) => !partners.has(path))
  for (const [i, referencia] of left(taken()).slice(0, alone.length).entries())
    join(alone[i]!, referencia, false)

  return {
    pares: predictions.flatMap((path) => partners.get(path) ?? []),
    predicoesSozinhas: predictions.filter((path) => !partners.has(path)),
    referenciasSozinhas: left(taken()),
  }
}

function byCase(paths: string[]): Map<string, string[]> {
  const cases = new Map<string, string[]>()
  for (const path of paths) {
    const key = chaveDeEmparelhamento(path)
    cases.set(key, [...(cases.get(key) ?? []), path])
  }
  return cases
}

/** The pairs as the table that the analysis reads. */
export function tabelaDePares(pares: ValidationPair[]): string {
  const rows = pares.map(({ referencia, predicao }) => [
    chaveDeEmparelhamento(referencia) || baseName(referencia),
    referencia,
    predicao,
  ])
  return [COLUNAS_DA_TABELA, ...rows].map((row) => `${row.map(csvCell).join(',')}\n`).join('')
}

/** It lies beside the first reference. */
export function caminhoDaTabelaDePares(pares: ValidationPair[], modelId: string, time = new Date()): string {
  const stamp = time.toISOString().replace(/[-:]|\.\d+Z$/g, '')
  return `${dirName(pares[0]?.referencia)}/${modelId}-${stamp}${SUFIXO_DA_TABELA}`
}
