/** The Python on this machine, the environment that belongs to the application, and what is installed there. */
export {
  detectPython,
  findPython,
  getPyInfo,
  pythonForR,
  setPythonPath,
} from './detection'
export { managedEnvDir, managedPythonPath } from './environment'
export { installPython, setupManagedEnv } from './installation'
export { ambientePython } from './interpreter'
export { cancelPythonJob } from './operation'
export { avaliarVersaoPython, PY_PACKAGES } from './packages'
