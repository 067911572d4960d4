import { CHANNELS } from '../../../bridge/channels'
import { chooseFile, chooseFolder } from '../dialogs'
import { defaultSettings, getSettings, updateSettings } from '../settings'
import { registrarValor } from './register'
import { exigirObjeto, listaDeFiltros, textoOpcional } from './validators'

export function registrarSettings(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.settingsGet, getSettings, defaultSettings, publico)
  registrarValor(
    CHANNELS.settingsUpdate,
    ([alteracao]) => updateSettings(exigirObjeto(alteracao, 'preferências')),
    getSettings,
    publico,
  )
  registrarValor(
    CHANNELS.settingsChooseFolder,
    ([titulo]) => chooseFolder(textoOpcional(titulo, 'título', 200)),
    () => null,
    publico,
  )
  registrarValor(
    CHANNELS.settingsChooseFile,
    ([filtros]) => chooseFile(listaDeFiltros(filtros)),
    () => null,
    publico,
  )
}
