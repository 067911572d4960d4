import { CHANNELS } from '../../bridge/channels'
import type { AppInfo } from '../../shared/app'
import { type IpcResult, success } from '../../shared/result'
import { paths } from '../app/paths'
import { currentHost } from '../app/platform'
import { registrarResult, registrarValor } from '../app/requests/register'
import { exigirTexto, recusar } from '../app/requests/validators'
import { idiomaDoSistema } from '../app/translation'
import { openItem, showItem } from './open-path'

const PROTOCOLOS_EXTERNOS = ['https:', 'http:']
const MAX_URL = 2048

export function registrarApp(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.appInfo, montarAppInfo, appInfoReserva, publico)
  registrarResult(CHANNELS.appOpenExternal, ([endereco]) => abrirNoNavegador(endereco), publico)
  registrarResult(CHANNELS.appShowItemInFolder, ([caminho]) => showItem(caminho), publico)
  registrarResult(CHANNELS.appOpenPath, ([caminho]) => openItem(caminho), publico)
}

function montarAppInfo(): AppInfo {
  return {
    ...appInfoReserva(),
    version: currentHost().facts().appVersion,
    systemLanguage: idiomaDoSistema(),
    userDataPath: paths.userDataDir(),
    resourcesPath: currentHost().folder('resources'),
    isPackaged: currentHost().facts().packaged,
  }
}

/** What is known for certain when the rest cannot be found out. */
function appInfoReserva(): AppInfo {
  const { hostVersion, runtimeVersion, webEngineVersion, platform, arch } = currentHost().facts()
  return {
    version: '0.0.0',
    systemLanguage: 'pt',
    hostVersion,
    runtimeVersion,
    webEngineVersion,
    platform,
    arch,
    userDataPath: '',
    resourcesPath: '',
    isPackaged: false,
  }
}

async function abrirNoNavegador(valor: unknown): Promise<IpcResult> {
  const texto = exigirTexto(valor, 'campo.endereco', MAX_URL)
  if (!URL.canParse(texto)) recusar('erro.ipc.endereco_invalido', undefined, 'invalid-url')
  const endereco = new URL(texto)
  if (!PROTOCOLOS_EXTERNOS.includes(endereco.protocol)) {
    recusar('erro.ipc.protocolo_proibido', undefined, 'protocol-forbidden')
  }
  await currentHost().openExternal(endereco.href)
  return success(null)
}
