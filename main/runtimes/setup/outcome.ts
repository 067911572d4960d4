import { t } from '../../app'
import { cauda, type SetupCommandResult } from './installer'
import type { StepNews } from './state'

/** Why an installer didn't install, and what can be done about it. */

type InstallOutcome = 'recusa' | 'sem-elevacao' | 'nao-iniciou' | 'falhou'

/** Windows says these when a person or a rule refused. */
const WINDOWS_REFUSALS = [2, 5, 1223]

export function desfechoDaInstalacao(
  { code, output, notStarted, expired }: SetupCommandResult,
  platform: NodeJS.Platform = process.platform,
): InstallOutcome {
  if (notStarted !== undefined) {
    const isRefused = platform === 'win32' && /^(EACCES|EPERM)$/i.test(notStarted)
    return isRefused ? 'sem-elevacao' : 'nao-iniciou'
  }
  if (expired) return 'recusa'
  if (platform === 'win32') return WINDOWS_REFUSALS.includes(code) ? 'recusa' : 'falhou'
  if (platform === 'darwin') return /User canceled|-128/.test(output) ? 'recusa' : 'falhou'
  if (/no authentication agent/i.test(output)) return 'sem-elevacao'
  return code === 126 || /Request dismissed|not authorized/i.test(output) ? 'recusa' : 'falhou'
}

/** @param byHand The command, or the installer's path, for somebody with the rights. */
export function failureOf(result: SetupCommandResult, byHand: string): StepNews {
  const detalhe = cauda(result) || t('preparo.codigo_de_saida', { codigo: result.code })
  switch (desfechoDaInstalacao(result)) {
    case 'falhou':
      return { state: 'erro', erro: t('preparo.r_instalador_falhou', { detalhe }) }
    case 'recusa':
      return { state: 'erro', erro: forOthers(t('preparo.r_permissao_recusada')), byHand }
    case 'sem-elevacao':
      return { state: 'erro', erro: forOthers(t('preparo.r_sem_elevacao')), byHand }
    default:
      return { state: 'erro', erro: forOthers(t('preparo.r_nao_iniciou', { detalhe })), byHand }
  }
}

/** Adds who can help, and that an R which is there already will do. */
export function forOthers(reason: string): string {
  const help =
    process.platform === 'linux' ? 'preparo.r_outra_pessoa_comando' : 'preparo.r_outra_pessoa_arquivo'
  return `${reason} ${t(help)} ${t('preparo.r_ja_instalado')}`
}
