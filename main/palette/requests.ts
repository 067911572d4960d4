import { CHANNELS } from '../../bridge/channels'
import { success } from '../../shared/result'
import { registrarResult } from '../app'
import { indice } from '.'

export function registrarPaleta(): void {
  registrarResult(CHANNELS.paletteIndex, () => success(indice()))
}
