import { appendFileSync, mkdirSync, renameSync, statSync, truncateSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { messageOf } from '../../shared/result'
import { environmentFlag } from './environment'
import { logsDir } from './paths'
import { hasHost, perHost } from './platform'

const MAX_LOG_BYTES = 5 * 1024 * 1024
const LOG_FILE_NAME = 'lumacrest.log'
const ROTATED_SUFFIX = '.1'
const LEVEL_LABEL = { debug: 'DEBUG', info: 'INFO ', warn: 'AVISO', error: 'ERRO ' }

type Level = keyof typeof LEVEL_LABEL

/**
 * One line per call, on the console and in the log file; never fails its caller. Begin the message with
 * the module in brackets: `log.warn('[jobs] …', error)`. Every line is written at once: none in hot loops.
 */
export const log = {
  debug: (...values: unknown[]): void => write('debug', values),
  info: (...values: unknown[]): void => write('info', values),
  warn: (...values: unknown[]): void => write('warn', values),
  error: (...values: unknown[]): void => write('error', values),
}

// Whoever started the application may have gone, and the console with them. Reporting that there would go on for ever.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

const debugToConsole = environmentFlag('debug') || process.env.NODE_ENV === 'development'
const file = perHost(() => ({ disabled: false }))

function write(level: Level, values: unknown[]): void {
  const time = new Date().toISOString()
  const line = `[${time}] [${LEVEL_LABEL[level]}] ${values.map(formatArg).join(' ')}`
  if (level !== 'debug' || debugToConsole) echo(level === 'debug' ? 'info' : level, line)
  if (hasHost()) appendToFile(`${line}\n`)
}

function formatArg(value: unknown): string {
  if (value instanceof Error) return value.stack || `${value.name}: ${value.message}`
  if (typeof value !== 'object' || value === null) return String(value)
  try {
    return JSON.stringify(value) ?? '[objeto não serializável]'
  } catch {
    return '[objeto não serializável]'
  }
}

function appendToFile(text: string): void {
  if (file().disabled) return
  try {
    const path = join(logsDir(), LOG_FILE_NAME)
    makeRoom(path, Buffer.byteLength(text))
    appendFileSync(path, text)
  } catch (error) {
    file().disabled = true
    echo('error', `[logger] Registro em arquivo desativado após falha: ${messageOf(error)}`)
  }
}

/** Moves the file to its one predecessor when the text would make it too long. */
function makeRoom(path: string, bytes: number): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size
  if (size === undefined) mkdirSync(dirname(path), { recursive: true })
  if (size === undefined || size + bytes <= MAX_LOG_BYTES) return
  try {
    renameSync(path, path + ROTATED_SUFFIX)
  } catch {
    emptyFile(path)
  }
}

function emptyFile(path: string): void {
  try {
    truncateSync(path)
  } catch {
    // Then it grows: better than losing the line.
  }
}

function echo(level: 'info' | 'warn' | 'error', line: string): void {
  try {
    console[level](line)
  } catch {
    // A closed console isn't worth a failure.
  }
}
