import type { NiftiVolume } from '../../../shared/imaging'
import { api, unwrap } from '../../shell'
import { precisaConverter } from '../conversion'

/** What only R reads is converted on the way, as documents are. */
export async function readVolume(path: string): Promise<NiftiVolume> {
  const readable = precisaConverter(path, 'nifti', null) ? unwrap(await api.img.convert(path)).path : path
  return unwrap(await api.img.nifti(readable))
}
