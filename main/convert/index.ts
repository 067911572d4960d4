import type { ConversionOptions, ConversionResult } from '../../shared/convert'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

export { needsConversion } from './needs'

export async function convertFile(
  _path: string,
  _options: ConversionOptions = {},
): Promise<IpcResult<ConversionResult>> {
  return indisponivel()
}
