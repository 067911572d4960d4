/** The R on this machine: finding it, running it briefly, starting scripts with it, and speaking with them. */
export { ehREmbarcado, execREmbarcadoMac } from './bundled'
export { foldersIn, newestFirst } from './candidates'
export { type RCommand, type RScript, scriptCommand } from './command'
export { detectR, getRInfo, rInstallUrl, setRPath } from './detection'
export { toRLiteral } from './literal'
export {
  type FrozenWeight,
  gerarInputR,
  JOB_INPUT_FILE,
  JOB_OUT_DIR,
  JOB_RESULTS_FILE,
  JOB_SCRIPT_FILE,
  readMarkedLine,
  taggedLines,
} from './protocol'
export { runR } from './run'
