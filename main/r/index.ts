/** The R on this machine: finding it, running it briefly, and writing data as R code. */
export { ambienteDoRscript, execREmbarcadoMac } from './bundled'
export { buildEnv, type CaptureResult, type CaptureSettings, execCapture } from './capture'
export { montarComandoR, type RCommand } from './command'
export { detectR, getRInfo, rInstallUrl, setRPath } from './detection'
export { toRLiteral } from './literal'
export { runR } from './run'
