import { CHANNELS } from '../../bridge/channels'
import { type PyInfo, withoutPython } from '../../shared/runtimes'
import { registrarResult, registrarValor } from '../app/requests/register'
import { exigirCaminho } from '../app/requests/validators'
import { t } from '../app/translation'
import { detectPython, installPython, setPythonPath, setupManagedEnv } from '.'
import { listaDePacotes } from './package-requests'

export function registrarPython(): void {
  registrarValor(CHANNELS.pyDetect, ([forcar]) => detectPython(forcar === true), runtimePythonIndisponivel)
  registrarResult(CHANNELS.pySetupEnv, setupManagedEnv)
  registrarResult(CHANNELS.pyInstall, ([nomes]) => installPython(listaDePacotes(nomes, 'python')))
  registrarValor(
    CHANNELS.pySetPath,
    ([caminho]) => setPythonPath(exigirCaminho(caminho, 'caminho do Python')),
    runtimePythonIndisponivel,
  )
}

function runtimePythonIndisponivel(): PyInfo {
  return withoutPython(t('erro.ipc.python_indisponivel'))
}
