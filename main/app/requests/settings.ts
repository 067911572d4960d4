import { CHANNELS } from '../../../bridge/channels'
import { defaultSettings, getSettings, updateSettings } from '../settings'
import { registrarValor } from './register'
import { exigirObjeto } from './validators'

export function registrarSettings(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.settingsGet, getSettings, defaultSettings, publico)
  registrarValor(
    CHANNELS.settingsUpdate,
    ([alteracao]) => updateSettings(exigirObjeto(alteracao, 'preferências')),
    getSettings,
    publico,
  )
}
