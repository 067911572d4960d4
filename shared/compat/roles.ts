import type { ModelCompatibilityInput } from '../models'

const ALIASES = {
  t1: ['t1w', 't1weighted', 't1pre'],
  t1c: ['t1ce', 't1gd', 't1post', 't1pos', 't1gado', 't1poscontraste'],
  t2: ['t2w'],
  flair: ['t2f', 't2flair', 't2wflair'],
  t2star: ['t2starw', 't2s'],
  pd: ['pdw'],
  swi: [],
  adc: [],
  dwi: ['dti'],
  bold: ['fmri'],
  ct: [],
  pet: [],
} satisfies Record<string, string[]>

export type CanonicalSequence = keyof typeof ALIASES

const SEQUENCIA_CANONICA = new Map<string, string>(
  Object.entries(ALIASES).flatMap(([id, aliases]) => [id, ...aliases].map((alias) => [alias, id] as const)),
)

/** One name for the many ways to write a sequence: "T1 pós-contraste" gives "t1c". */
export function canonizar(rotulo: string): string {
  const cleaned = rotulo
    .toLowerCase()
    .normalize('NFD')
    .replace(/[^a-z0-9]/g, '')
  return SEQUENCIA_CANONICA.get(cleaned) ?? cleaned
}

export function isCanonical(sequence: string): sequence is CanonicalSequence {
  return Object.hasOwn(ALIASES, sequence)
}

export function isVolume({ kind }: ModelCompatibilityInput): boolean {
  return kind === 'nifti' || kind === 'dicom'
}

/** The sequence of a file; null when its label is missing or can't be trusted. */
export function sequenciaConfiavel(entrada: ModelCompatibilityInput): string | null {
  const { sequencia, origemSequencia } = entrada
  if (origemSequencia === 'desconhecida' || typeof sequencia !== 'string' || !sequencia.trim()) return null
  return canonizar(sequencia)
}

export interface RoleMatch {
  /** From role to path, in the order of filling. */
  mapping: Record<string, string>
  missing: string[]
  /** Volumes whose sequence nobody knows: they may be the missing ones. */
  unrecognised: ModelCompatibilityInput[]
}

/** Gives each role the first volume of its sequence that no earlier role took. */
export function casarPapeis(papeis: string[], entradas: ModelCompatibilityInput[]): RoleMatch {
  const free = new Set(entradas.filter(isVolume))
  const mapping: Record<string, string> = {}
  const missing: string[] = []
  for (const papel of papeis) {
    const wanted = canonizar(papel)
    const found = [...free].find((volume) => sequenciaConfiavel(volume) === wanted)
    if (!found) {
      missing.push(papel)
      continue
    }
    free.delete(found)
    mapping[papel] = found.path
  }
  return { mapping, missing, unrecognised: [...free].filter((volume) => sequenciaConfiavel(volume) === null) }
}
