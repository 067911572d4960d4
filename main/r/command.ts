import { join } from 'node:path'
import { modelsDir, paths } from '../app'
import {
  ambienteDoRscript,
  type MachineFacts,
  rEmbarcadoDoMac,
  samePath,
  traduzirArgumentosParaExecR,
} from './bundled'
import { buildEnv } from './capture'
import { getRInfo } from './detection'
import { type ScriptCall, scriptCall } from './protocol'

export interface RCommand {
  rscript: string
  argumentos: string[]
  /** The complete environment of the child. */
  ambiente: NodeJS.ProcessEnv
}

export interface RScript extends Omit<ScriptCall, 'libDir'> {
  /** The R in use. */
  rscript: string
  /** What this script finds in its environment besides. */
  ambiente?: NodeJS.ProcessEnv
}

/** What starts an R script with the support library at hand: a job's, a reader, the session's. */
export function scriptCommand({ rscript, ambiente, ...script }: RScript): RCommand {
  const call = scriptCall({ ...script, libDir: join(paths.rLibraryDir(), 'lib') })
  const env = buildEnv({
    ...ambienteDoRscript(rscript),
    // Lets free code, too, use weights that are already here.
    TV_MODELOS_DIR: modelsDir(),
    ...call.ambiente,
    ...ambiente,
  })
  const { available, source } = getRInfo()
  const command = { rscript, argumentos: call.argumentos, ambiente: env }
  return montarComandoR(command, { escolhidoAMao: available && source === 'manual' })
}

/**
 * The command to start in place of one written for Rscript. On a Mac the R that we bring takes the place of
 * whatever was found, unless a person chose theirs.
 */
export function montarComandoR(
  command: RCommand,
  options: MachineFacts & { escolhidoAMao?: boolean } = {},
): RCommand {
  const bundled = rEmbarcadoDoMac(options)
  if (!bundled || (options.escolhidoAMao && !samePath(command.rscript, bundled.executavel))) return command
  const argumentos = traduzirArgumentosParaExecR(command.argumentos)
  if (!argumentos) return command
  return {
    rscript: bundled.executavel,
    argumentos,
    ambiente: { ...command.ambiente, R_HOME: bundled.raiz },
  }
}
