import { join } from 'node:path'
import { log, modelsDir, paths } from '../app'
import { ambienteDoRscript, getRInfo, montarComandoR, type RCommand } from '../r'
import { JOB_INPUT_FILE, JOB_SCRIPT_FILE } from './folders'
import { neighbours } from './neighbours'

/** What starts a job's script; only a card's script has an input file. */
export async function montarComando(rscript: string, jobDir: string, hasInput: boolean): Promise<RCommand> {
  const input = join(jobDir, JOB_INPUT_FILE)
  const argumentos = ['--no-save', '--no-restore', join(jobDir, JOB_SCRIPT_FILE)]
  if (hasInput) argumentos.push(input)
  const ambiente: NodeJS.ProcessEnv = {
    ...process.env,
    // Lets free code, too, use weights that are already here.
    TV_MODELOS_DIR: modelsDir(),
    TV_LIB_DIR: join(paths.rLibraryDir(), 'lib'),
    ...(hasInput && { TV_INPUT: input }),
    R_LIBS_USER: paths.rUserLibDir(),
    ...ambienteDoRscript(rscript),
  }
  const python = await pythonPath()
  if (python) ambiente.TV_PYTHON = python
  const escolhidoAMao = getRInfo().available && getRInfo().source === 'manual'
  return montarComandoR({ rscript, argumentos, ambiente }, { escolhidoAMao })
}

async function pythonPath(): Promise<string | null> {
  try {
    return await neighbours.pythonPath()
  } catch (error) {
    log.warn('[R] Interpretador Python indisponível para o reticulate:', (error as Error).message)
    return null
  }
}
