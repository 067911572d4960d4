import type { NiftiVolume } from '../../../shared/imaging'
import { api, unwrap } from '../../shell'
import { precisaConverter } from '../conversion'

/** Of the files that can be laid over a volume. */
export const VOLUME_EXTENSIONS = 'nii gz hdr img mgz mgh nrrd nhdr mnc'.split(' ')

/** What only R reads is converted on the way, as documents are. */
export async function readVolume(path: string): Promise<NiftiVolume> {
  const readable = precisaConverter(path, 'nifti', null) ? unwrap(await api.img.convert(path)).path : path
  return unwrap(await api.img.nifti(readable))
}
