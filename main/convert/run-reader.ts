import type { LogLevel } from '../../shared/jobs'
import { messageOf } from '../../shared/result'
import { type Child, log, Refusal, startChild, TERMINATE_AND_KILL, t } from '../app'
import { type RScript, readMarkedLine, scriptCommand } from '../r'
import { textOf } from './manifest'

const TIME_LIMIT_MS = 15 * 60_000
const KEPT_ERROR_LINES = 40

export interface ReaderRun extends RScript {
  folder: string
  onProgress: (progress: number, message?: string, level?: LogLevel) => void
}

/** Runs one reader to its end, telling what it reports. */
export async function rodarLeitor(run: ReaderRun): Promise<void> {
  const lines = new ReaderLines(run.onProgress)
  const command = scriptCommand(run)
  let child: Child
  try {
    child = startChild(command.rscript, command.argumentos, {
      cwd: run.folder,
      env: command.ambiente,
      onStdoutLine: (line) => lines.take(line, false),
      onStderrLine: (line) => lines.take(line, true),
    })
  } catch (error) {
    throw new Refusal('r-nao-iniciou', t('erro.conversao.r_nao_iniciou', { detalhe: messageOf(error) }))
  }
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    child.stop(TERMINATE_AND_KILL)
  }, TIME_LIMIT_MS)
  timer.unref()
  const end = await child.end
  clearTimeout(timer)

  if (timedOut) {
    throw new Refusal('tempo-limite', t('erro.conversao.tempo_limite'))
  }
  if (end.error) {
    log.error('[conversão] Falha ao executar o R:', end.error)
    throw new Refusal('r-nao-iniciou', t('erro.conversao.r_falhou', { detalhe: end.error.message }))
  }
  if (end.code === 0) return
  // What the reader says of the file is no failure of R.
  if (end.code !== null && lines.errorMessage) throw new Refusal('leitor-falhou', lines.errorMessage)
  const como = end.signal
    ? t('erro.conversao.sinal', { sinal: end.signal })
    : t('erro.conversao.codigo', { codigo: end.code ?? '?' })
  const detalhe = lines.errorMessage || lines.errorLines.slice(-6).join(' | ')
  throw new Refusal(
    'leitor-falhou',
    detalhe
      ? t('erro.conversao.leitor_falhou', { como, detalhe })
      : t('erro.conversao.leitor_mudo', { como }),
  )
}

/** Keeps what a reader has told so far. */
class ReaderLines {
  errorMessage = ''
  readonly errorLines: string[] = []
  private progress = 1

  constructor(private readonly onProgress: ReaderRun['onProgress']) {}

  take(line: string, fromStderr: boolean): void {
    const marked = readMarkedLine(line)
    if (!marked) {
      const text = fromStderr ? textOf(line) : ''
      if (text && this.errorLines.push(text) > KEPT_ERROR_LINES) this.errorLines.shift()
      return
    }
    const { marker } = marked
    if (marker?.kind === 'PROGRESS') {
      this.progress = marker.percent
      this.onProgress(this.progress, textOf(marker.message) || undefined)
    } else if (marker?.kind === 'LOG') {
      const text = textOf(marker.text)
      if (!text) return
      if (marker.level === 'error') this.errorMessage = text
      this.onProgress(this.progress, text, marker.level)
    }
  }
}
