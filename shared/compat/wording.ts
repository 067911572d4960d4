/*
 * Turns numbers, paths, file kinds and sequence roles into the short texts that the checks put in
 * their sentences. What has no value or label gets a dash, a general label or its own name.
 */
import type { ImageKind } from '../files'
import type { TextKey, TextValues } from '../i18n'
import type { ModelCompatibilityInput } from '../models'
import { canonizar, isCanonical } from './roles'

export type Translate = (chave: TextKey, valores?: TextValues) => string

const TIPOS_COM_ROTULO = [
  'nifti',
  'dicom',
  'eeg',
  'meg',
  'fnirs',
  'surface',
  'raster',
  'table',
  'json',
  'text',
  'archive',
] as const

/** At most so many decimals, with a point in every language. */
export function num(valor: number, casas = 2): string {
  // Going back through `Number` drops trailing zeros: 1.50 becomes "1.5".
  return Number.isFinite(valor) ? String(Number(valor.toFixed(casas))) : '—'
}

export function trio(valores: number[] | undefined, casas: number): string {
  return valores?.map((valor) => num(valor, casas)).join(' × ') ?? '—'
}

/** The last part of a path. */
export function nomeDoArquivo(caminho: string): string {
  // Splits at both kinds of slash and skips empty parts, so "a/b/" gives "b". A path of slashes
  // alone is returned whole.
  return caminho.split(/[\\/]/).findLast((part) => part !== '') ?? caminho
}

export function nomeDe({ nome, path }: ModelCompatibilityInput): string {
  return nome ?? nomeDoArquivo(path)
}

export function namesOf(entradas: ModelCompatibilityInput[]): string {
  return entradas.map(nomeDe).join(', ')
}

export function rotuloTipo(kind: ImageKind, t: Translate): string {
  const known = TIPOS_COM_ROTULO.find((labelled) => labelled === kind)
  return t(known ? `arquivo.tipo.${known}` : 'arquivo.tipo.desconhecido')
}

/** Roles, or sequences that were found. */
export function listaDeSequencias(papeis: string[], t: Translate): string {
  return papeis.map((papel) => rotuloSequencia(papel, t)).join(' · ')
}

export function rotuloSequencia(papel: string, t: Translate): string {
  const sequence = canonizar(papel)
  // A role without a canonical form is shown just as it came in.
  return isCanonical(sequence) ? t(`compat.sequencia.${sequence}`) : papel
}
