import { CHANNELS } from '../../bridge/channels'
import { chooseFile, chooseFolder } from '../app/dialogs'
import { registrarValor } from '../app/requests/register'
import { exigirObjeto, listaDeFiltros, textoOpcional } from '../app/requests/validators'
import { defaultSettings, getSettings, updateSettings } from '../app/settings'

export function registrarSettings(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.settingsGet, getSettings, defaultSettings, publico)
  registrarValor(
    CHANNELS.settingsUpdate,
    ([alteracao]) => updateSettings(exigirObjeto(alteracao, 'campo.preferencias')),
    getSettings,
    publico,
  )
  registrarValor(
    CHANNELS.settingsChooseFolder,
    ([titulo]) => chooseFolder(textoOpcional(titulo, 'campo.titulo', 200)),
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
