import { CHANNELS } from '../../bridge/channels'
import type { SettingsPatch, ShownSettings } from '../../shared/app'
import { chooseFile, chooseFolder } from '../app/dialogs'
import { diskReason } from '../app/disk-reason'
import { Refusal } from '../app/refusal'
import { registrarValor } from '../app/requests/register'
import { exigirObjeto, listaDeFiltros, textoOpcional } from '../app/requests/validators'
import { defaultSettings, getSettings, updateSettings } from '../app/settings'
import { t } from '../app/translation'

const NOT_WRITTEN = 'write-failed'

export function registrarSettings(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.settingsGet, getSettings, defaultSettings, publico)
  registrarValor(
    CHANNELS.settingsUpdate,
    ([change]) => alterar(exigirObjeto(change, 'campo.preferencias')),
    (erro) => {
      if (erro instanceof Refusal && [NOT_WRITTEN, 'no-answer'].includes(erro.code)) throw erro
      return getSettings()
    },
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

/** The page tells the person why nothing changed. */
function alterar(change: SettingsPatch): ShownSettings {
  try {
    return updateSettings(change)
  } catch (erro) {
    throw new Refusal(NOT_WRITTEN, t('erro.disco.preferencias', { detalhe: diskReason(erro) }))
  }
}
