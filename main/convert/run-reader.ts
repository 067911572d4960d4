import { join } from 'node:path'
import { isRecord } from '../../shared/is-record'
import type { LogLevel } from '../../shared/jobs'
import { failure, type IpcResult, success } from '../../shared/result'
import { type Child, ENCERRAR_E_FORCAR, log, paths, startChild } from '../app'
import { ambienteDoRscript, montarComandoR } from '../r'
import { textOf } from './manifest'

const TIME_LIMIT_MS = 15 * 60_000
const KEPT_ERROR_LINES = 40
const MARKER = /\[\[TV:(LOG|PROGRESS|ARTIFACT|DONE)\]\](.*)$/s

export interface ReaderRun {
  rscript: string
  escolhidoAMao: boolean
  script: string
  input: string
  folder: string
  onProgress: (progress: number, message?: string, level?: LogLevel) => void
}

/** Runs one reader to its end, telling what it reports. */
export async function rodarLeitor(run: ReaderRun): Promise<IpcResult> {
  const lines = new ReaderLines(run.onProgress)
  const command = montarComandoR(
    {
      rscript: run.rscript,
      argumentos: ['--no-save', '--no-restore', run.script, run.input],
      ambiente: {
        ...process.env,
        ...ambienteDoRscript(run.rscript),
        TV_LIB_DIR: join(paths.rLibraryDir(), 'lib'),
        TV_INPUT: run.input,
        R_LIBS_USER: paths.rUserLibDir(),
      },
    },
    { escolhidoAMao: run.escolhidoAMao },
  )
  let child: Child
  try {
    child = startChild(command.rscript, command.argumentos, {
      cwd: run.folder,
      env: command.ambiente,
      onStdoutLine: (line) => lines.take(line, false),
      onStderrLine: (line) => lines.take(line, true),
    })
  } catch (error) {
    return failure('r-nao-iniciou', `Não foi possível iniciar o R: ${(error as Error).message}`)
  }
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    child.stop(ENCERRAR_E_FORCAR)
  }, TIME_LIMIT_MS)
  timer.unref()
  const end = await child.end
  clearTimeout(timer)

  if (timedOut) {
    return failure(
      'tempo-limite',
      'A conversão ultrapassou o tempo limite de 15 minutos e foi interrompida. Arquivos muito grandes podem exigir recorte prévio no R.',
    )
  }
  if (end.error) {
    log.error('[conversão] Falha ao executar o R:', end.error)
    return failure('r-nao-iniciou', `Falha ao executar o R: ${end.error.message}`)
  }
  if (end.code === 0) return success(null)
  const how = end.signal ? `sinal ${end.signal}` : `código ${end.code ?? '?'}`
  const detail = lines.errorMessage || lines.errorLines.slice(-6).join(' | ')
  return failure(
    'leitor-falhou',
    `O leitor em R falhou (${how})${detail ? `: ${detail}` : ' sem mensagem de erro. Verifique o registro do aplicativo.'}`,
  )
}

/** Keeps what a reader has told so far. */
class ReaderLines {
  errorMessage = ''
  readonly errorLines: string[] = []
  private progress = 1

  constructor(private readonly onProgress: ReaderRun['onProgress']) {}

  take(line: string, fromStderr: boolean): void {
    const marker = MARKER.exec(line)
    if (!marker) {
      const text = fromStderr ? textOf(line) : ''
      if (text && this.errorLines.push(text) > KEPT_ERROR_LINES) this.errorLines.shift()
      return
    }
    const payload = parsePayload(marker[2]!)
    if (!payload) return
    if (marker[1] === 'PROGRESS') {
      const value = Number.isFinite(payload.progress) ? Math.round(payload.progress as number) : 0
      this.progress = Math.min(Math.max(value, 0), 100)
      this.onProgress(this.progress, textOf(payload.message) || undefined)
    } else if (marker[1] === 'LOG') {
      const text = textOf(payload.text)
      if (!text) return
      const level = payload.level === 'warn' || payload.level === 'error' ? payload.level : 'info'
      if (level === 'error') this.errorMessage = text
      this.onProgress(this.progress, text, level)
    }
  }
}

function parsePayload(json: string): Record<string, unknown> | null {
  try {
    const payload: unknown = JSON.parse(json)
    return isRecord(payload) ? payload : null
  } catch {
    return null
  }
}
