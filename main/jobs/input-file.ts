/*
 * Writes what a job is given as R code that assigns a single list, .tv_input. Each field of the
 * object becomes an element of the same name, so renaming one here also renames it for the scripts
 * that read it.
 */
import { toRLiteral } from '../r'

export interface JobInput {
  job_id: string
  script_id: string
  job_dir: string
  output_dir: string
  inputs: string[]
  params: Record<string, unknown>
  lib_dir: string
  user_lib: string
  models: Record<string, string>
  models_errors: Record<string, string>
  models_dir: string
}

/** The R file from which the support library learns all about the job. */
export function gerarInputR(input: JobInput): string {
  const fields = Object.entries(input).map(([name, value]) => `  ${name} = ${toRLiteral(value)}`)
  return `# Trevalion Lumacrest — entrada gerada automaticamente pelo aplicativo.
# Não edite este arquivo: ele é recriado a cada execução.

.tv_input <- list(
${fields.join(',\n')}
)
`
}
