import { IMAGE_KINDS, type ImageKind } from '../../shared/files'
import type { BidsEntities, FileEntry } from '../../shared/workspace'
import { t } from '../shell'

/** What the Viewer takes. */
export const OPENABLE_KINDS: ReadonlySet<ImageKind> = new Set(
  IMAGE_KINDS.filter((kind) => kind !== 'archive' && kind !== 'unknown'),
)

/** The `ext` of a plain folder. A recording that is a folder, as CTF writes them, counts as a file. */
const DIR_EXT = 'dir'

export function isDir({ ext }: FileEntry): boolean {
  return ext === DIR_EXT
}

export function rotuloTipo(kind: ImageKind): string {
  return t(`trabalho.tipo.${kind === 'tract' || kind === 'unknown' ? 'desconhecido' : kind}`)
}

export interface BidsLabel {
  text: string
  isModality: boolean
}

export function bidsLabels(bids: BidsEntities | null): BidsLabel[] {
  if (!bids) return []
  const { sub, ses, task, acq, run, suffix, modality } = bids
  const texts = [
    sub && `sub-${sub}`,
    ses && `ses-${ses}`,
    task && `task-${task}`,
    acq && `acq-${acq}`,
    run && `run-${run}`,
    suffix,
  ]
  const labels = texts.flatMap((text) => (text ? [{ text, isModality: false }] : []))
  return modality ? [...labels, { text: modality, isModality: true }] : labels
}
