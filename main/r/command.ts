import { type MachineFacts, rEmbarcadoDoMac, samePath } from './bundled'

export interface RCommand {
  rscript: string
  argumentos: string[]
  /** The complete environment of the child. */
  ambiente: NodeJS.ProcessEnv
}

const INLINE_CODE_FLAGS = ['--no-echo', '--no-restore', '--no-save']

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

/** The same for short runs, whose code may stand among the arguments. */
export function argumentosDoRscript(executable: string, args: string[], facts?: MachineFacts): string[] {
  const bundled = rEmbarcadoDoMac(facts)
  if (!bundled || !samePath(executable, bundled.executavel)) return args
  if (args.includes('-e')) return [...INLINE_CODE_FLAGS.filter((flag) => !args.includes(flag)), ...args]
  return traduzirArgumentosParaExecR(args) ?? args
}

/** From "flags, script, its arguments" to what R itself takes; null when there is no script. */
export function traduzirArgumentosParaExecR(args: string[]): string[] | null {
  const position = args.findIndex((argument) => !argument.startsWith('-'))
  if (position < 0) return null
  const flags = args.slice(0, position).filter((flag) => flag !== '--no-echo')
  if (!flags.includes('--no-save')) flags.push('--no-save')
  const rest = args.slice(position + 1)
  return ['--no-echo', ...flags, `--file=${args[position]}`, ...(rest.length ? ['--args', ...rest] : [])]
}
