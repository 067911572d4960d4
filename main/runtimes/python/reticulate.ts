import { dirname } from 'node:path'
import { log } from '../../app'
import { runR, taggedLines } from '../../r'
import { mesmoDiretorio, mesmoExecutavel } from './interpreter'

const RETICULATE_TIMEOUT_MS = 180_000

/** One line: Rscript hands it on as an argument. */
const PROGRAM = [
  "tell <- function(...) cat(..., '\\n', sep = '')",
  "if (!suppressWarnings(requireNamespace('reticulate', quietly = TRUE))) tell('<<PYRETIC>>sem-pacote') else { " +
    'config <- tryCatch(reticulate::py_config(), error = function(e) NULL)',
  'first <- function(x) if (length(x)) as.character(x)[1] else NA',
  'python <- first(config$python)',
  'prefix <- first(config$prefix)',
  "if (is.na(python) || !nzchar(python)) tell('<<PYRETIC>>sem-python') else { tell('<<PYRETIC>>', python)",
  "if (!is.na(prefix) && nzchar(prefix)) tell('<<PYRAIZ>>', prefix) } }",
  'unlink(tempdir(), recursive = TRUE)',
].join('; ')

/** Whether the R package reticulate, which people's own code may use, can work with this interpreter. */
export async function verificarReticulate(pythonPath: string, prefix: string): Promise<boolean> {
  const { stdout, stderr } = await runR(['-e', PROGRAM], {
    timeoutMs: RETICULATE_TIMEOUT_MS,
    // It would else offer to download an interpreter of its own.
    env: {
      RETICULATE_PYTHON: pythonPath,
      RETICULATE_MINICONDA_ENABLED: 'FALSE',
      RETICULATE_AUTOCONFIGURE: 'FALSE',
    },
  })
  const [reached = ''] = taggedLines(stdout, '<<PYRETIC>>')
  const [root = ''] = taggedLines(stdout, '<<PYRAIZ>>')
  const ready =
    mesmoExecutavel(reached, pythonPath) ||
    mesmoDiretorio(dirname(reached), dirname(pythonPath)) ||
    mesmoDiretorio(root, prefix)
  if (!ready) log.debug('[Python] O reticulate não alcança', pythonPath, reached || stderr.trim().slice(-200))
  return ready
}
