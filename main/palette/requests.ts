import { CHANNELS } from '../../bridge/channels'
import { success } from '../../shared/result'
import { registrarResult } from '../app/requests/register'
import { indice } from '.'

export function registrarPaleta(): void {
  registrarResult(CHANNELS.paletteIndex, () => success(indice()))
}
