import { CHANNELS } from '../../../bridge/channels'
import { success } from '../../../shared/result'
import { indice } from '../../palette'
import { registrarResult } from './register'

export function registrarPaleta(): void {
  registrarResult(CHANNELS.paletteIndex, () => success(indice()))
}
