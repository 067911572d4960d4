import type { ScriptCategory } from './constants'
import type { ImageKind } from './files'

export const PARAM_TYPES = [
  'string',
  'number',
  'integer',
  'boolean',
  'select',
  'multiselect',
  'column',
  'columns',
] as const
export type ParamType = (typeof PARAM_TYPES)[number]

export interface ScriptOption {
  value: string
  label: string
}

export interface ScriptParam {
  name: string
  label: string
  type: ParamType
  options?: ScriptOption[]
  help?: string
  min?: number
  max?: number
  step?: number
  required?: boolean
  /** A list for multiselect and columns. */
  default?: string | number | boolean | string[]
}

export interface ScriptInputs {
  kinds: ImageKind[]
  min: number
  /** null: as many as one likes. */
  max: number | null
  label: string
  help?: string
}

/** An analysis card as the interface sees it. */
export interface RScriptMeta {
  id: string
  title: string
  category: ScriptCategory
  summary: string
  description: string
  packages: string[]
  inputs: ScriptInputs
  params: ScriptParam[]
  /** The ids of the card's AI models come first. */
  tags: string[]
  builtin: boolean
  filePath: string
  optionalPackages?: string[]
  pythonPackages?: string[]
  optionalPythonPackages?: string[]
  estimatedTime?: string
  tempoLimiteMin?: number
  references?: string[]
  derivedFrom?: string
  updatedAt?: string
}

/** The parameter that holds a study's secret: no record, log or event may bear it. Null for most cards. */
export function secretParameter({ id, derivedFrom }: Pick<RScriptMeta, 'id' | 'derivedFrom'>): string | null {
  return [id, derivedFrom].includes('desidentificar-dicom') ? 'semente' : null
}

/** A piece of a card's header that counts for nothing, as it is written there. */
export interface HeaderFault {
  text: string
  reason: 'name' | 'type' | 'value' | 'option' | 'key' | 'late'
}

export interface ScriptCode {
  meta: RScriptMeta
  code: string
  /** What the card's author is told, if anything. */
  faults?: HeaderFault[]
}
