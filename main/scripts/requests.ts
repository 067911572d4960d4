import { CHANNELS } from '../../bridge/channels'
import {
  exigirId,
  exigirObjeto,
  exigirTexto,
  MAX_CODIGO_R,
  recusar,
  registrarResult,
  registrarValor,
} from '../app'
import { createScript, duplicateScript, listScripts, readScript, removeScript, saveUserCopy } from '.'
import { removeUnfinishedCards } from './user-cards'

export function registrarScripts(): void {
  void removeUnfinishedCards()
  registrarValor(CHANNELS.scriptsList, listScripts, () => [])
  registrarResult(CHANNELS.scriptRead, ([id]) => readScript(exigirId(id, 'campo.script')))
  registrarResult(CHANNELS.scriptSaveUserCopy, ([pedido]) => {
    const { id, code } = exigirObjeto(pedido, 'campo.script')
    return saveUserCopy({ id: exigirId(id, 'campo.script'), code: requireCode(code) })
  })
  registrarResult(CHANNELS.scriptDuplicate, ([pedido]) => {
    const { id, title } = exigirObjeto(pedido, 'campo.script')
    return duplicateScript({
      id: exigirId(id, 'campo.script'),
      title: exigirTexto(title, 'campo.titulo', 200),
    })
  })
  registrarResult(CHANNELS.scriptDelete, ([id]) => removeScript(exigirId(id, 'campo.script')))
  registrarResult(CHANNELS.scriptCreate, ([pedido]) =>
    createScript({ code: requireCode(exigirObjeto(pedido, 'campo.script').code) }),
  )
}

/** As it was typed: the library decides about an empty one. */
function requireCode(valor: unknown): string {
  if (typeof valor !== 'string') recusar('erro.ipc.codigo_do_script_nao_e_texto')
  if (valor.length > MAX_CODIGO_R) recusar('erro.ipc.codigo_do_script_longo')
  return valor
}
