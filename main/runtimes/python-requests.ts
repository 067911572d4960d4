import { CHANNELS } from '../../bridge/channels'
import { type PyInfo, withoutPython } from '../../shared/runtimes'
import { exigirCaminho, registrarResult, registrarValor, t } from '../app'
import { handToJobs } from '../jobs'
import {
  cancelRuntimeJob,
  detectPython,
  installPython,
  PY_PACKAGES,
  pythonForR,
  REQUIRED_PACKAGES,
  setPythonPath,
  setupManagedEnv,
} from '.'
import { listaDePacotes } from './package-requests'

export function registrarPython(): void {
  handToJobs({
    pythonPath: pythonForR,
    cancelElsewhere: cancelRuntimeJob,
    software: () => ({
      rPackages: REQUIRED_PACKAGES.map(({ name }) => name),
      pythonPackages: PY_PACKAGES.map(({ name }) => name),
    }),
  })
  registrarValor(CHANNELS.pyDetect, ([force]) => detectPython(force === true), runtimePythonIndisponivel)
  registrarResult(CHANNELS.pySetupEnv, setupManagedEnv)
  registrarResult(CHANNELS.pyInstall, ([nomes]) => installPython(listaDePacotes(nomes, 'python')))
  registrarValor(
    CHANNELS.pySetPath,
    ([caminho]) => setPythonPath(exigirCaminho(caminho, 'campo.caminho_python')),
    runtimePythonIndisponivel,
  )
}

function runtimePythonIndisponivel(): PyInfo {
  return withoutPython(t('erro.ipc.python_indisponivel'))
}
