import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import { log, paths } from '../app'
import { type RCommand, type RScript, scriptCommand } from '../r'
import { JOB_INPUT_FILE, JOB_SCRIPT_FILE } from './folders'
import { neighbours } from './neighbours'
import { JOB_LOG_FILE } from './run-log'

/** What starts a job's script; only a card's script has an input file. */
export async function buildCommand(
  rscript: string,
  jobDir: string,
  hasInput: boolean,
  secrets?: RScript['secrets'],
): Promise<RCommand> {
  const python = await pythonPath()
  const { R_PROFILE_USER: ownProfile } = process.env
  return scriptCommand({
    rscript,
    script: join(jobDir, JOB_SCRIPT_FILE),
    secrets,
    ...(hasInput && { input: join(jobDir, JOB_INPUT_FILE) }),
    ambiente: {
      TV_OPENED: join(jobDir, JOB_LOG_FILE),
      R_PROFILE_USER: join(paths.rLibraryDir(), 'lib', 'profile.R'),
      ...(ownProfile !== undefined && { TV_PROFILE: ownProfile }),
      ...(python && { TV_PYTHON: python }),
    },
  })
}

async function pythonPath(): Promise<string | null> {
  try {
    return await neighbours.pythonPath()
  } catch (error) {
    log.warn('[R] Interpretador Python indisponível para o reticulate:', messageOf(error))
    return null
  }
}
