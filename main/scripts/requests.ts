import { CHANNELS } from '../../bridge/channels'
import { registrarResult, registrarValor } from '../app/requests/register'
import { exigirId, exigirObjeto, exigirTexto, MAX_CODIGO_R, recusar } from '../app/requests/validators'
import { createScript, duplicateScript, listScripts, readScript, removeScript, saveUserCopy } from '.'

export function registrarScripts(): void {
  registrarValor(CHANNELS.scriptsList, listScripts, () => [])
  registrarResult(CHANNELS.scriptRead, ([id]) => readScript(exigirId(id, 'script')))
  registrarResult(CHANNELS.scriptSaveUserCopy, ([pedido]) => {
    const { id, code } = exigirObjeto(pedido, 'script')
    return saveUserCopy({ id: exigirId(id, 'script'), code: exigirCodigo(code) })
  })
  registrarResult(CHANNELS.scriptDuplicate, ([pedido]) => {
    const { id, title } = exigirObjeto(pedido, 'script')
    return duplicateScript({ id: exigirId(id, 'script'), title: exigirTexto(title, 'título', 200) })
  })
  registrarResult(CHANNELS.scriptDelete, ([id]) => removeScript(exigirId(id, 'script')))
  registrarResult(CHANNELS.scriptCreate, ([pedido]) =>
    createScript({ code: exigirCodigo(exigirObjeto(pedido, 'script').code) }),
  )
}

/** As it was typed: the library decides about an empty one. */
function exigirCodigo(valor: unknown): string {
  if (typeof valor !== 'string') recusar('erro.ipc.codigo_do_script_nao_e_texto')
  if (valor.length > MAX_CODIGO_R) recusar('erro.ipc.codigo_do_script_longo')
  return valor
}
