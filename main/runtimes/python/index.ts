/** The Python on this machine, the environment that belongs to the application, and what is installed there. */
export {
  detectPython,
  findPython,
  getPyInfo,
  pythonForR,
  pythonInstallUrl,
  setPythonPath,
} from './detection'
export { managedEnvDir, managedPythonPath } from './environment'
export { installPython, SCRIPT_ID_PY_ENV, SCRIPT_ID_PY_PACOTES, setupManagedEnv } from './installation'
export { ambientePython } from './interpreter'
export { cancelPythonJob, getRunningPythonJob } from './operation'
export { avaliarVersaoPython, PY_PACKAGES, type PyPackage } from './packages'
