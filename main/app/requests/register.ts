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
import { requireSender } from './sender'

export const COD_SEM_SESSAO = 'unauthenticated'

type Channel = (typeof CHANNELS)[RequestKey]
type RequestOf<C> = { [K in RequestKey]: (typeof CHANNELS)[K] extends C ? Requests[K] : never }[RequestKey]
type AnswerOf<C, Kind> = Extract<RequestOf<C>, { kind: Kind }>['answer']

/** Channels outside the bridge's table answer any envelope. */
type ResultAnswer<C> = C extends Channel ? AnswerOf<C, 'result'> : IpcResult<unknown>
type ValueAnswer<C> = C extends Channel ? AnswerOf<C, 'value'> : unknown

type ActionChannel = {
  [K in RequestKey]: Requests[K]['kind'] extends 'void' ? (typeof CHANNELS)[K] : never
}[RequestKey]

type Handler<Answer> = (args: unknown[]) => Answer | Promise<Answer>

interface Options {
  /** Answered without a signed-in account. */
  publico?: boolean
  /** The paths in it are names only: it is answered also when the places that they name don't answer. */
  namesOnly?: boolean
}

/** Every answer is an envelope; a failure reaches the page as a sentence and a code. */
export function registrarResult<C extends string>(
  canal: C,
  handler: Handler<ResultAnswer<C>>,
  opcoes: Options = {},
): void {
  const signedOut = () => failure(COD_SEM_SESSAO, t('erro.ipc.sem_sessao'))
  registrar(canal, handler, opcoes, signedOut, falhaDe)
}

function falhaDe(erro: unknown): IpcFailure {
  const error = fileReasonOf(erro).trim() || t('erro.ipc.falha_generica')
  const code = codeOf(erro)
  return code ? { ok: false, error, code } : { ok: false, error }
}

/**
 * The answer is the handler's value; when it is refused or fails, the page gets the value of `fallback`, or what
 * that throws.
 */
export function registrarValor<C extends string>(
  canal: C,
  handler: Handler<ValueAnswer<C>>,
  fallback: (erro?: unknown) => ValueAnswer<C>,
  opcoes: Options = {},
): void {
  registrar(canal, handler, opcoes, fallback, fallback)
}

/** For requests that only act: the page gets null, whatever happens. */
export function registerAction(canal: ActionChannel, handler: Handler<unknown>, opcoes: Options = {}): void {
  const act = async (args: unknown[]) => {
    await handler(args)
    return null
  }
  const nulo = () => null
  registrar(canal, act, opcoes, nulo, nulo)
}

function registrar(
  canal: string,
  handler: Handler<unknown>,
  { publico = false, namesOnly = false }: Options,
  onRefusal: () => unknown,
  onFailure: (erro: unknown) => unknown,
): void {
  const host = currentHost()
  host.removeHandler(canal)
  host.handle(canal, async (sender, args) => {
    requireSender(canal, sender)
    if (!publico && !temSessao()) {
      log.warn(`[ipc] ${canal}: recusado — nenhuma sessão ativa.`)
      return onRefusal()
    }
    try {
      await requireAnswers(namesOnly ? [] : args)
      return await handler(args)
    } catch (erro) {
      log.error(`[ipc] ${canal}:`, messageOf(erro))
      if (!(erro instanceof Refusal)) log.debug(erro)
      return onFailure(erro)
    }
  })
}

let accountStatus: () => AuthStatus = () => ({ state: 'signed-out' })

/** Handed over at start-up: the account itself is built on this folder. */
export function useAccountStatus(estado: () => AuthStatus): void {
  accountStatus = estado
}

export function temSessao(): boolean {
  try {
    return accountStatus().state === 'signed-in'
  } catch (erro) {
    log.error('[ipc] Falha ao consultar o estado da sessão:', messageOf(erro))
    return false
  }
}
