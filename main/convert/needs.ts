import { basename } from 'node:path'
import { EXT_NEEDS_R_CONVERSION } from '../../shared/constants'

/** True when only an R reader can open the file or recording folder. */
export function needsConversion(path: string): boolean {
  const name = basename(path)
  const dot = name.lastIndexOf('.')
  const extension = dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
  return (
    EXT_NEEDS_R_CONVERSION.has(extension) || extension === 'ds' || /^[lr]h\./i.test(name) || name === 'c,rfDC'
  )
}
