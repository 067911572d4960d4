import { TIPOS_DE_SINAL, tipoDoCaminho } from '../../shared/files'
import type { Artifact } from '../../shared/jobs'
import { baseName, type ViewerOptions } from '../shell'

// An output may belong over another file: a mask over its volume, a table of events over its recording. The
// analysis names that file in a line of the output's description ("@sobre: /dados/t1.nii.gz"); without one,
// it is the only input that fits.

export interface ArtifactAttachment {
  /** As what the Viewer shows the output over its base. */
  param: 'overlay' | 'annotations'
  base: string
  origem: 'declarado' | 'deduzido'
}

/** One that holds a colon and nothing else declares the colon, which fits nothing. */
const DIRETIVA_BASE = /^[ \t]*@sobre(?:[ \t]*:)?[ \t]*(\S.*)$/im
const DIRETIVA_BASE_GLOBAL = /^[ \t]*@sobre.*\n?/gim

export function ehTsv(path: string): boolean {
  return baseName(path).toLowerCase().endsWith('.tsv')
}

/** The file that an output is to be opened over; null when it opens by itself. */
export function anexoDoArtefato(
  { path, description }: Pick<Artifact, 'path' | 'description'>,
  inputs: string[],
): ArtifactAttachment | null {
  if (!path) return null
  const isVolume = tipoDoCaminho(path) === 'nifti'
  if (!isVolume && !ehTsv(path)) return null

  const param = isVolume ? 'overlay' : 'annotations'
  const fits = (base: string) => {
    const kind = tipoDoCaminho(base)
    return base !== path && (isVolume ? kind === 'nifti' : TIPOS_DE_SINAL.has(kind))
  }
  const declared = baseDeclarada(description)
  if (declared !== null) return fits(declared) ? { param, base: declared, origem: 'declarado' } : null
  const [base, ...others] = inputs.filter(fits)
  return base && others.length === 0 ? { param, base, origem: 'deduzido' } : null
}

export function baseDeclarada(description: string | undefined): string | null {
  return description?.match(DIRETIVA_BASE)?.[1]?.trimEnd() ?? null
}

/** A description without the lines that only the viewer needs. */
export function descricaoVisivel(description: string | undefined): string | null {
  if (!description) return null
  if (!/@sobre/i.test(description)) return description
  return description.replace(DIRETIVA_BASE_GLOBAL, '').trim() || null
}

/** What the Viewer is asked for to show an output, over another file or alone. */
export function rotaDeAbertura(
  path: string,
  attachment: ArtifactAttachment | null,
): { path: string } & ViewerOptions {
  return attachment ? { path: attachment.base, [attachment.param]: path } : { path }
}
