import { randomUUID } from 'node:crypto'
import { messageOf } from '../../shared/result'
import type { RSessionEvalResult, RSessionObject } from '../../shared/session'
import { type Child, type ChildEnd, log, Refusal, startChild, t } from '../app'
import type { RCommand } from '../r'
import { OutputOfRequest } from './output'
import { type Result, readReply } from './replies'
import { changeState, getSessionState, note, tell } from './state'

/** An R that hears the interruption has ended its command by then. */
const HEARING_MS = 5_000
/** Leaves the code time to tidy up. */
const REPEAT_WAIT_MS = 3_000
const ESPERA_ENCERRAMENTO_MS = 4_000
const PLAIN_WAIT_MS = 30_000
/** A reply is one line, however much it holds. */
const LIMITE_LINHA = 64 * 1024 * 1024
/** Nobody reads on in a line of the console, and the page would take seconds to lay it out. */
const MOST_READABLE = 20_000
/** R hands over each line by itself. Those of so long a moment travel together, and of a flood in one piece. */
const MOMENT_MS = 10
const FLOOD = 100

interface Pending {
  requestId: string
  sentAt: number
  output: OutputOfRequest
  interrupted: boolean
  complete: (result: RSessionEvalResult) => void
}

/** A running R that takes one request at a time. */
export class RProcess {
  readonly startedAt = Date.now()
  /** The version of R, once it takes requests. Never settles for one that ends before. */
  readonly ready: Promise<string | null>
  readonly end: Promise<ChildEnd>
  private readonly child: Child
  private becomeReady: (rVersion: string | null) => void = () => {}
  private pending: Pending | null = null
  private objects: RSessionObject[] | null = null
  private skippingLine = false
  private answersById = false
  /** The application ended it, not the system. */
  wasKilled = false
  private printed: string[] = []

  /** Throws when the system refuses at once. */
  constructor(
    { rscript, argumentos, ambiente }: RCommand,
    readonly id: string,
    folder: string,
  ) {
    this.ready = new Promise((resolve) => {
      this.becomeReady = resolve
    })
    this.child = startChild(rscript, argumentos, {
      cwd: folder,
      env: ambiente,
      input: true,
      endsItsFamily: true,
      longestLine: LIMITE_LINHA,
      onStdoutLine: (line) => this.hear(line),
      onStderrText: (text) => this.hearError(text),
    })
    this.end = this.child.end.finally(() => this.tellPrinted())
  }

  /** Runs code and answers how it went; one that fails is an answer too. */
  eval(code: string, limitMs: number): Promise<RSessionEvalResult> {
    if (this.pending) throw new Refusal('EBUSY', t('erro.sessao_r.comando_em_execucao'))
    return new Promise((resolve, reject) => {
      const pending = this.expect(resolve)
      const timer = setTimeout(() => this.endLate(pending, limitMs), limitMs).unref()
      const { complete } = pending
      pending.complete = (result) => {
        clearTimeout(timer)
        complete(result)
      }
      changeState({ status: 'ocupada' })
      if (this.write({ id: pending.requestId, kind: 'eval', code: Buffer.from(code).toString('base64') }))
        return
      clearTimeout(timer)
      this.pending = null
      changeState({ status: 'pronta' })
      reject(new Refusal('EWRITE', t('erro.sessao_r.envio_falhou')))
    })
  }

  /** What exists from now on is the person's. */
  async baseline(): Promise<void> {
    await new Promise<void>((resolve) => {
      const pending = this.expect(() => resolve())
      const giveUp = () => {
        if (this.pending === pending) this.pending = null
        resolve()
      }
      setTimeout(giveUp, PLAIN_WAIT_MS).unref()
      if (!this.write({ id: pending.requestId, kind: 'baseline' })) giveUp()
    })
  }

  /**
   * Ends the request in flight, and what R has started for it. While R starts a program and waits for it, R itself
   * hears of no interruption and would go on with the code after it: hence the repetition.
   */
  interrupt(): void {
    const { pending } = this
    if (!pending) return
    note(t(`sessao_r.aviso.${process.platform === 'win32' ? 'windows_sem_interrupcao' : 'interrompendo'}`))
    this.sendInterrupt(pending)
  }

  private sendInterrupt(pending: Pending): void {
    this.child.send('interromper')
    if (pending.interrupted) return
    pending.interrupted = true
    const repetition = setInterval(() => {
      if (this.pending === pending) this.child.send('interromper')
      else clearInterval(repetition)
    }, REPEAT_WAIT_MS).unref()
    setTimeout(() => {
      if (this.pending === pending) note(t('sessao_r.aviso.nao_para'))
    }, HEARING_MS).unref()
  }

  /** Ends it politely, or after a while not. The request in flight fails. */
  async stop(): Promise<void> {
    // Else it would hear of nothing until its work is done.
    if (this.pending) this.child.send('interromper')
    this.fail(t('erro.sessao_r.encerrada_antes_do_fim'))
    this.write({ id: randomUUID(), kind: 'shutdown' })
    this.child.input?.end()
    const force = setTimeout(() => this.kill(), ESPERA_ENCERRAMENTO_MS)
    await this.end
    clearTimeout(force)
  }

  kill(): void {
    this.wasKilled = true
    this.child.send('forcar')
  }

  /** Whether the request in flight, if any, was to end; called when the process has. */
  get wasInterrupted(): boolean {
    return this.pending?.interrupted ?? false
  }

  /** The request in flight has no answer to come. */
  fail(error: string): void {
    if (!this.pending) return
    const { requestId, sentAt, complete } = this.pending
    this.pending = null
    complete({ requestId, ok: false, output: '', error, plots: [], durationMs: Date.now() - sentAt })
  }

  private expect(complete: Pending['complete']): Pending {
    this.pending = {
      requestId: randomUUID(),
      sentAt: Date.now(),
      output: new OutputOfRequest(),
      interrupted: false,
      complete,
    }
    return this.pending
  }

  /** Never ends R itself: the person's objects would go with it. */
  private endLate(pending: Pending, limitMs: number): void {
    const n = Math.round(limitMs / 60_000)
    if (process.platform === 'win32') {
      note(t('sessao_r.aviso.tempo_passou', { n }))
      return
    }
    note(t('sessao_r.aviso.tempo_esgotado', { n }))
    this.sendInterrupt(pending)
  }

  private write(request: { id: string; kind: string; code?: string }): boolean {
    const { input } = this.child
    if (!input?.writable) return false
    input.write(`${JSON.stringify(request)}\n`)
    return true
  }

  private hear(line: string): void {
    // A line past the limit comes in pieces.
    const skip = this.skippingLine
    this.skippingLine = line.length > LIMITE_LINHA
    if (this.skippingLine && !skip) log.warn('[sessão R] Linha longa demais no stdout — descartada.')
    if (skip || this.skippingLine) return

    const reply = readReply(line, (error) =>
      log.warn('[sessão R] Resposta ilegível do supervisor:', messageOf(error)),
    )
    // A text that the person's code prints may look like an answer.
    const isPrinted = !reply || (reply.kind === 'result' && !reply.result?.id && this.answersById)
    if (isPrinted) {
      // R's help underlines by writing over: a backspace follows what it takes back.
      const text = line.replace(/.[\b]/g, '')
      this.pending?.output.add(text)
      if (text) this.print(text.length > MOST_READABLE ? `${text.slice(0, MOST_READABLE)}…` : text)
      return
    }
    this.tellPrinted()
    this.pending?.output.endBeforeReply()
    if (reply.kind === 'ready') this.becomeReady(reply.rVersion)
    else if (reply.kind === 'objects') this.objects = reply.objects
    else if (reply.kind === 'message') this.hearError(reply.text)
    else if (reply.result) this.finish(reply.result)
  }

  private print(line: string): void {
    if (this.printed.length === 0) setTimeout(() => this.tellPrinted(), MOMENT_MS)
    this.printed.push(line)
  }

  private tellPrinted(): void {
    const lines = this.printed
    this.printed = []
    const texts = lines.length > FLOOD ? [lines.join('\n')] : lines
    for (const text of texts) tell({ type: 'stdout', text })
  }

  private hearError(text: string): void {
    if (!text.trim()) return
    this.tellPrinted()
    log.debug('[sessão R][stderr]', text.trim())
    tell({ type: 'stderr', text })
  }

  private finish(result: Result): void {
    const { pending, objects } = this
    if (result.id) this.answersById = true
    if (!pending) return
    const { requestId, sentAt, output, complete } = pending
    if (result.id && result.id !== requestId) {
      log.warn(`[sessão R] Resposta fora de ordem ignorada (id ${result.id}).`)
      return
    }
    this.objects = null
    const failed = result.interrupted ? t('erro.sessao_r.interrompido') : result.error
    const answer: RSessionEvalResult = {
      requestId,
      ok: result.ok,
      output: result.output || output.text(),
      ...(failed && { error: failed }),
      plots: result.plots,
      durationMs: Math.max(0, Math.round(result.durationMs ?? Date.now() - sentAt)),
    }
    for (const path of answer.plots) tell({ type: 'plot', requestId, path })
    const { ok, error, durationMs } = answer
    tell({ type: 'result', requestId, ok, ...(answer.output && { value: answer.output }), error, durationMs })
    this.pending = null
    changeState({
      status: 'pronta',
      objects: objects ?? getSessionState().objects,
      memoryBytes: result.memoryBytes ?? getSessionState().memoryBytes,
    })
    complete(answer)
  }
}
