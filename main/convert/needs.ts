import { basename } from 'node:path'
import { EXT_NEEDS_R_CONVERSION } from '../../shared/files'
import { extensionOf } from './target'

/** True when only an R reader can open the file or recording folder. */
export function needsConversion(path: string): boolean {
  const name = basename(path)
  const ext = extensionOf(name)
  return EXT_NEEDS_R_CONVERSION.has(ext) || ext === 'ds' || /^[lr]h\./i.test(name) || name === 'c,rfDC'
}
