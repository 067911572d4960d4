import { Refusal, t } from '../../app'
import type { NiftiParsedHeader } from './header'

/**
 * CIFTI wears a NIfTI-2 header, but has values by vertex and region instead of voxels: read as a volume, it
 * would show a single one.
 */
export function refuseCifti({ version, intentCode }: NiftiParsedHeader, nome: string): void {
  if (version !== 2 || intentCode < 3000 || intentCode > 3099) return
  throw new Refusal('CIFTI', t('erro.nifti.cifti', { nome }))
}
