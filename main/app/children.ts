import { type ChildProcess, spawn } from 'node:child_process'
import { closeSync, openSync, rmSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { withUtf8Locale } from '../../host/utf8-locale'
import { pause } from './breathe'
import { LineCutter } from './lines'
import { log } from './logger'
import { isSilent } from './mounts'
import { forgetFamily, killFamily, signalFamily, watchFamily } from './process-family'
import {
  degrausDeParada,
  executarEscadaDeParada,
  type StopStep,
  type StopStepName,
  TERMINATE_AND_KILL,
} from './stop-ladder'
import { t } from './translation'

/** Programs that a child leaves behind may hold its pipes for hours; its end doesn't wait for them. */
const OUTPUT_GRACE_MS = 2_000
/** What is still coming then gets a little longer, unless it never ends. */
const OUTPUT_QUIET_MS = 100
const OUTPUT_EXTRA_TURNS = 30
/** A killed program that the system can't get rid of, say for a dead network drive, is let go. */
const KILL_GRACE_MS = 2_000

const CAPTURE_BYTES = 4 * 1024 * 1024
const CAPTURE_TIMEOUT_MS = 15 * 60_000

export interface ChildOptions {
  /** The back end's own when absent. */
  cwd?: string
  /** The complete environment; the back end's own when absent. A locale that isn't UTF-8 is replaced. */
  env?: NodeJS.ProcessEnv
  /** Keep standard input open, as `input`. */
  input?: boolean
  /** Each whole line, without its end. */
  onStdoutLine?: (line: string) => void
  onStderrLine?: (line: string) => void
  /** The text as it comes, in whole characters. */
  onStdoutText?: (text: string) => void
  onStderrText?: (text: string) => void
  /** Characters in a line; a longer one is handed over in pieces. A million when absent. */
  longestLine?: number
  /** What it has started ends with it, also when it ends by itself. */
  endsItsFamily?: boolean
  /**
   * For what may never be torn off half-way, like an installation of the system's: all that the program prints goes into
   * this file, made anew, and the program runs on when the back end ends.
   */
  lastingOutput?: string
}

export interface ChildEnd {
  /** Null when a signal ended it, or when it never ran. */
  code: number | null
  signal: NodeJS.Signals | null
  /** The program could not be started. */
  error?: Error
}

export interface Child {
  readonly pid: number | undefined
  readonly input: Writable | null
  /** Settles once the program has ended and its last output has been handed over. Never rejects. */
  readonly end: Promise<ChildEnd>
  /** One step of the ladder, for the program and all that it has started. */
  send(step: StopStepName): void
  /** The whole ladder, or another one, until the program ends. What it has started ends with it. */
  stop(steps?: StopStep[], beforeStep?: (step: StopStep, index: number) => void): void
}

/**
 * Starts a program, without a shell and without a window. Every child process of the back end comes from
 * here: it ends together with the back end, unless it is to last, and is stopped together with all that it has
 * started. What it leaves running when it ends by itself goes on.
 *
 * Throws when the system refuses at once, say for an argument that holds a NUL, and for what lies on a network share
 * that doesn't answer: until a program has begun, everything else waits.
 */
export function startChild(executable: string, args: string[], options: ChildOptions = {}): Child {
  const silent = [executable, options.cwd ?? ''].find((path) => isAbsolute(path) && isSilent(path))
  if (silent) throw new Error(t('erro.disco.sem_resposta', { pasta: silent }))
  return new RunningChild(executable, args, options)
}

class RunningChild implements Child {
  readonly pid: number | undefined
  readonly input: Writable | null
  readonly end: Promise<ChildEnd>

  private readonly process: ChildProcess
  private readonly lasts: boolean
  private readonly endsItsFamily: boolean
  private readonly longestLine: number | undefined
  private stopping = false
  private ended = false
  private giveUp: (end: ChildEnd) => void = () => {}
  /** Grows with every piece of output and every line handed over. */
  private delivered = 0

  constructor(executable: string, args: string[], options: ChildOptions) {
    const wantsStdout = options.onStdoutLine || options.onStdoutText
    const wantsStderr = options.onStderrLine || options.onStderrText
    this.lasts = options.lastingOutput !== undefined
    this.endsItsFamily = options.endsItsFamily ?? false
    this.longestLine = options.longestLine
    const file = options.lastingOutput === undefined ? null : openAnew(options.lastingOutput)
    try {
      this.process = spawn(executable, args, {
        cwd: options.cwd,
        env: withUtf8Locale(options.env ?? process.env),
        detached: process.platform !== 'win32',
        windowsHide: true,
        stdio: [
          options.input ? 'pipe' : 'ignore',
          file ?? (wantsStdout ? 'pipe' : 'ignore'),
          file ?? (wantsStderr ? 'pipe' : 'ignore'),
        ],
      })
    } finally {
      if (file !== null) closeSync(file)
    }
    if (this.lasts) this.process.unref()
    this.pid = this.process.pid
    this.input = this.process.stdin
    // A program that ends with input unread is no failure of ours.
    this.input?.on('error', () => {})
    if (this.pid && !this.lasts) watchFamily(this.pid)
    this.end = this.follow([
      this.read(this.process.stdout, options.onStdoutLine, options.onStdoutText),
      this.read(this.process.stderr, options.onStderrLine, options.onStderrText),
    ])
  }

  send(step: StopStepName): void {
    if (this.ended || !this.pid) return
    // An interruption may only call off what the program is doing.
    if (step !== 'interromper') this.stopping = true
    if (step === 'forcar') {
      const killed: ChildEnd = { code: null, signal: 'SIGKILL' }
      setTimeout(() => this.giveUp(killed), KILL_GRACE_MS).unref()
    }
    // On Windows a program ended alone would leave its own children out of reach.
    if (step === 'forcar' || process.platform === 'win32') killFamily(this.pid)
    else signalFamily(this.pid, step === 'interromper' ? 'SIGINT' : 'SIGTERM')
  }

  stop(steps = degrausDeParada(), beforeStep?: (step: StopStep, index: number) => void): void {
    this.stopping = true
    executarEscadaDeParada({
      steps,
      terminou: () => this.ended,
      aplicar: (step, index) => {
        beforeStep?.(step, index)
        this.send(step.degrau)
      },
    })
  }

  private async follow(outputs: Promise<void>[]): Promise<ChildEnd> {
    const end = await new Promise<ChildEnd>((resolve) => {
      this.giveUp = resolve
      this.process.once('error', (error) => resolve({ code: null, signal: null, error }))
      this.process.once('exit', (code, signal) => resolve({ code, signal }))
    })
    this.ended = true
    if (this.pid) {
      if ((this.stopping || this.endsItsFamily || end.signal) && process.platform !== 'win32')
        killFamily(this.pid)
      if (!this.lasts) forgetFamily(this.pid)
    }
    const all = Promise.all(outputs)
    await Promise.race([all, this.outputGrace()])
    this.process.stdout?.destroy()
    this.process.stderr?.destroy()
    await all
    return end
  }

  private async outputGrace(): Promise<void> {
    await delay(OUTPUT_GRACE_MS, undefined, { ref: false })
    for (let turn = 0, before = -1; turn < OUTPUT_EXTRA_TURNS && before !== this.delivered; turn++) {
      before = this.delivered
      await delay(OUTPUT_QUIET_MS, undefined, { ref: false })
    }
  }

  private async read(
    stream: Readable | null,
    onLine?: (line: string) => void,
    onText?: (text: string) => void,
  ): Promise<void> {
    if (!stream) return
    const lines = new LineCutter(this.longestLine)
    stream.setEncoding('utf8')
    try {
      for await (const text of stream as AsyncIterable<string>) {
        this.delivered++
        if (onText) hand(onText, text)
        if (onLine) {
          for (const line of lines.cut(text)) {
            hand(onLine, line)
            // Awaiting nothing would already split the bundle in which the lines' events travel.
            const turn = ++this.delivered % 32 === 0 && pause.ifDue()
            if (turn) await turn
          }
        }
        await pause.ifDue()
      }
    } catch {
      // Cut off by us, or broken: what has come is all there is.
    }
    const rest = lines.rest()
    if (rest && onLine) hand(onLine, rest)
  }
}

/** What an earlier program may still be writing goes on without a name. */
function openAnew(path: string): number {
  rmSync(path, { force: true })
  return openSync(path, 'w')
}

/** A mistake in a handler must not leave the program waiting at a full pipe. */
function hand(handler: (text: string) => void, text: string): void {
  try {
    handler(text)
  } catch (error) {
    log.error('[processos] Falha ao tratar a saída de um programa:', error)
  }
}

export interface CaptureOptions {
  timeoutMs?: number
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** Kept of each stream, to the end of the piece that passes it; the program runs on. */
  maxBytes?: number
}

export interface Capture extends ChildEnd {
  stdout: string
  stderr: string
  timedOut: boolean
}

/** Runs a program to its end and answers what it printed. Never rejects. */
export async function captureChild(
  executable: string,
  args: string[],
  options: CaptureOptions = {},
): Promise<Capture> {
  const { timeoutMs = CAPTURE_TIMEOUT_MS, maxBytes = CAPTURE_BYTES, ...where } = options
  const stdout = collector(maxBytes)
  const stderr = collector(maxBytes)
  let timedOut = false
  let end: ChildEnd
  try {
    const child = startChild(executable, args, {
      ...where,
      onStdoutText: stdout.add,
      onStderrText: stderr.add,
    })
    const timer = setTimeout(() => {
      timedOut = true
      child.stop(TERMINATE_AND_KILL)
    }, timeoutMs)
    timer.unref()
    end = await child.end
    clearTimeout(timer)
  } catch (error) {
    end = { code: null, signal: null, error: error as Error }
  }
  return { ...end, stdout: stdout.text(), stderr: stderr.text(), timedOut }
}

function collector(maxBytes: number) {
  const pieces: string[] = []
  let bytes = 0
  return {
    add(piece: string): void {
      if (bytes >= maxBytes) return
      pieces.push(piece)
      bytes += Buffer.byteLength(piece)
    },
    text: () => pieces.join(''),
  }
}
