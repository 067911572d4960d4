import { CHANNELS } from '../../../bridge/channels'
import { type PyInfo, withoutPython } from '../../../shared/runtimes'
import { detectPython, installPython, setPythonPath, setupManagedEnv } from '../../runtimes'
import { t } from '../translation'
import { listaDePacotes } from './packages'
import { registrarResult, registrarValor } from './register'
import { exigirCaminho } from './validators'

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
