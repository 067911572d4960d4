import type { CHANNELS, RequestKey } from '../../../bridge/channels'
import type { Requests } from '../../../bridge/contract'
import type { AuthStatus } from '../../../shared/account'
import { failure, type IpcFailure, type IpcResult, messageOf } from '../../../shared/result'
import { fileReasonOf } from '../file-reason'
import { log } from '../logger'
import { currentHost } from '../platform'
import { codeOf, Refusal } from '../refusal'
import { requireAnswers } from '../shares'
import { t } from '../translation'
import { exigirRemetente } from './sender'

export const COD_SEM_SESSAO = 'unauthenticated'

type Canal = (typeof CHANNELS)[RequestKey]
type PedidoDe<C> = { [K in RequestKey]: (typeof CHANNELS)[K] extends C ? Requests[K] : never }[RequestKey]
type RespostaDe<C, Kind> = Extract<PedidoDe<C>, { kind: Kind }>['answer']

/** Channels outside the bridge's table answer any envelope. */
type RespostaResult<C> = C extends Canal ? RespostaDe<C, 'result'> : IpcResult<unknown>
type RespostaValor<C> = C extends Canal ? RespostaDe<C, 'value'> : unknown

type CanalDeAcao = {
  [K in RequestKey]: Requests[K]['kind'] extends 'void' ? (typeof CHANNELS)[K] : never
}[RequestKey]

type Tratador<Resposta> = (args: unknown[]) => Resposta | Promise<Resposta>

interface Opcoes {
  /** Answered without a signed-in account. */
  publico?: boolean
  /** The paths in it are names only: it is answered also when the places that they name don't answer. */
  soNomes?: boolean
}

/** Every answer is an envelope; a failure reaches the page as a sentence and a code. */
export function registrarResult<C extends string>(
  canal: C,
  tratador: Tratador<RespostaResult<C>>,
  opcoes: Opcoes = {},
): void {
  const semSessao = () => failure(COD_SEM_SESSAO, t('erro.ipc.sem_sessao'))
  registrar(canal, tratador, opcoes, semSessao, falhaDe)
}

function falhaDe(erro: unknown): IpcFailure {
  const error = fileReasonOf(erro).trim() || t('erro.ipc.falha_generica')
  const code = codeOf(erro)
  return code ? { ok: false, error, code } : { ok: false, error }
}

/**
 * The answer is the handler's value; when it is refused or fails, the page gets the value of `reserva`, or what
 * that throws.
 */
export function registrarValor<C extends string>(
  canal: C,
  tratador: Tratador<RespostaValor<C>>,
  reserva: (erro?: unknown) => RespostaValor<C>,
  opcoes: Opcoes = {},
): void {
  registrar(canal, tratador, opcoes, reserva, reserva)
}

/** For requests that only act: the page gets null, whatever happens. */
export function registrarAcao(canal: CanalDeAcao, tratador: Tratador<unknown>, opcoes: Opcoes = {}): void {
  const agir = async (args: unknown[]) => {
    await tratador(args)
    return null
  }
  const nulo = () => null
  registrar(canal, agir, opcoes, nulo, nulo)
}

function registrar(
  canal: string,
  tratador: Tratador<unknown>,
  { publico = false, soNomes = false }: Opcoes,
  aoRecusar: () => unknown,
  aoFalhar: (erro: unknown) => unknown,
): void {
  const host = currentHost()
  host.removeHandler(canal)
  host.handle(canal, async (sender, args) => {
    exigirRemetente(canal, sender)
    if (!publico && !temSessao()) {
      log.warn(`[ipc] ${canal}: recusado — nenhuma sessão ativa.`)
      return aoRecusar()
    }
    try {
      await requireAnswers(soNomes ? [] : args)
      return await tratador(args)
    } catch (erro) {
      log.error(`[ipc] ${canal}:`, messageOf(erro))
      if (!(erro instanceof Refusal)) log.debug(erro)
      return aoFalhar(erro)
    }
  })
}

let estadoDaConta: () => AuthStatus = () => ({ state: 'signed-out' })

/** Handed over at start-up: the account itself is built on this folder. */
export function usarEstadoDaConta(estado: () => AuthStatus): void {
  estadoDaConta = estado
}

export function temSessao(): boolean {
  try {
    return estadoDaConta().state === 'signed-in'
  } catch (erro) {
    log.error('[ipc] Falha ao consultar o estado da sessão:', messageOf(erro))
    return false
  }
}
