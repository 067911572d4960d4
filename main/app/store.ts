import { readFileSync, renameSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { messageOf } from '../../shared/result'
import { isRecord } from '../../shared/values'
import { isPathInside } from './containment'
import { log } from './logger'
import { userDataDir } from './paths'
import { perHost } from './platform'
import { writeFileAtomic, writeLargeFileAtomic } from './write-file-atomic'

export interface Store<T> {
  /** The value itself, not a copy. */
  get(): T
  /** Keeps the value and writes it. A failed write is logged, and the value is kept all the same. */
  set(value: T): void
  /** Writes the value and keeps it; answers the reason, and keeps the old one, when it couldn't be written. */
  trySet(value: T): Error | null
  update(next: (value: T) => T): T
  /**
   * Why the value lacks what its file held; null when it doesn't. Each question reads a file anew that couldn't be read,
   * until another value is set.
   */
  failure(): Error | null
  readonly path: string
}

export interface StoreOptions<T> {
  /**
   * For values that change many times a second: `set` writes at most once in about so many milliseconds, and
   * at the end of the process. `trySet` always writes at once.
   */
  writeEveryMs?: number
  /**
   * For values of many megabytes: makes the file's bytes, in pieces that can be kept from one write to the
   * next. `set` then writes in the background.
   */
  encode?: (value: T) => Promise<Uint8Array[]>
  /**
   * For what stands elsewhere too, where a killed application finds it again: a large file isn't written for each
   * change, but as often as this allows in the long run.
   */
  bytesPerMs?: number
  /**
   * For what nobody could make again, and others shouldn't see: only the file's owner may read it, and `get` throws
   * when it can't be read, where other stores begin anew.
   */
  irreplaceable?: boolean
}

/**
 * A record or list kept in one JSON file of the user-data folder. Nothing is read before the first use.
 * What the file lacks comes from the defaults, one level deep. Have one store for each file.
 */
export function createStore<T>(fileName: string, defaults: T, options: StoreOptions<T> = {}): Store<T> {
  const file = perHost(() => new StoreFile(fileName, defaults, options))
  return {
    get: () => file().get(),
    set: (value) => file().set(value),
    trySet: (value) => file().trySet(value),
    update: (next) => {
      const value = next(file().get())
      file().set(value)
      return value
    },
    failure: () => file().reread(),
    get path() {
      return file().path
    },
  }
}

class StoreFile<T> {
  readonly path: string
  private current: { value: T } | null = null
  /** The file holds something that we couldn't read and must not replace. */
  private unread = false
  private failure: Error | null = null
  private timer: NodeJS.Timeout | null = null
  /** How far the writing in the background is. */
  private background: 'idle' | 'writing' | 'writing an older value' = 'idle'

  constructor(
    fileName: string,
    private readonly defaults: T,
    private readonly options: StoreOptions<T>,
  ) {
    this.path = resolveStorePath(fileName)
  }

  get(): T {
    this.current ??= { value: this.load() }
    return this.current.value
  }

  reread(): Error | null {
    if (this.failure && this.unread) this.current = null
    this.get()
    return this.failure
  }

  set(value: T): void {
    this.current = { value }
    this.failure = null
    if (exiting) this.writeOrLog()
    else if (this.options.encode) this.writeInBackground(this.options.encode)
    else if (this.options.writeEveryMs) this.writeSoon(this.options.writeEveryMs)
    else this.writeOrLog()
  }

  trySet(value: T): Error | null {
    const error = this.write(value)
    if (error) return error
    this.current = { value }
    this.failure = null
    if (this.background === 'idle') this.forgetTimer()
    // What is on its way to the disk will replace this value, which must then be written again.
    else this.background = 'writing an older value'
    return null
  }

  private writeSoon(delayMs: number): void {
    if (this.timer) return
    pending.add(this.flush)
    this.timer = setTimeout(this.flush, delayMs)
    this.timer.unref()
  }

  private async writeInBackground(encode: (value: T) => Promise<Uint8Array[]>): Promise<void> {
    pending.add(this.flush)
    if (this.background !== 'idle') {
      this.background = 'writing an older value'
      return
    }
    const { writeEveryMs = 0, bytesPerMs = Infinity } = this.options
    do {
      this.background = 'writing'
      let bytes = 0
      try {
        this.preserveUnread()
        const pieces = await encode(this.get())
        bytes = pieces.reduce((sum, { length }) => sum + length, 0)
        await writeLargeFileAtomic(this.path, pieces)
      } catch (error) {
        this.logFailure(error as Error)
      }
      if (writeEveryMs) await delay(Math.max(writeEveryMs, bytes / bytesPerMs), undefined, { ref: false })
    } while (this.background !== 'writing')
    this.background = 'idle'
    pending.delete(this.flush)
  }

  private readonly flush = (): void => {
    this.writeOrLog()
  }

  private forgetTimer(): void {
    if (this.timer) clearTimeout(this.timer)
    this.timer = null
    pending.delete(this.flush)
  }

  private writeOrLog(): void {
    this.forgetTimer()
    const error = this.write(this.get())
    if (error) this.logFailure(error)
  }

  private logFailure(error: Error): void {
    log.error(`[store] Falha ao gravar "${this.path}":`, error.message)
  }

  private write(value: T): Error | null {
    try {
      this.preserveUnread()
      const mode = this.options.irreplaceable ? 0o600 : undefined
      writeFileAtomic(this.path, `${JSON.stringify(value, null, 2)}\n`, { mode })
      return null
    } catch (error) {
      return error as Error
    }
  }

  private preserveUnread(): void {
    if (!this.unread) return
    log.warn(`[store] Arquivo não lido preservado em "${this.moveAside()}".`)
    this.unread = false
  }

  private load(): T {
    let text: string
    this.failure = null
    this.unread = false
    try {
      text = readFileSync(this.path, 'utf8')
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        log.warn(`[store] Falha ao ler "${this.path}":`, messageOf(error))
        if (this.options.irreplaceable) throw error
        this.unread = true
        this.failure = error as Error
      }
      return structuredClone(this.defaults)
    }
    if (!text.trim()) return structuredClone(this.defaults)
    try {
      return mergeWithDefaults(this.defaults, JSON.parse(text))
    } catch (error) {
      if (this.options.irreplaceable) throw error
      log.warn(`[store] JSON inválido em "${this.path}":`, messageOf(error))
      this.failure = error as Error
    }
    try {
      log.warn(`[store] Arquivo corrompido preservado em "${this.moveAside()}"; padrões restaurados.`)
    } catch (error) {
      log.warn('[store] Não foi possível preservar o arquivo corrompido:', messageOf(error))
    }
    return structuredClone(this.defaults)
  }

  /** Gives the file a dated name, for a person to look into. */
  private moveAside(): string {
    const kept = `${this.path}.corrupt-${new Date().toISOString().replace(/[:.]/g, '-')}`
    renameSync(this.path, kept)
    return kept
  }
}

const pending = new Set<() => void>()
let exiting = false

process.on('exit', () => {
  exiting = true
  for (const flush of pending) flush()
})

function resolveStorePath(fileName: string): string {
  const base = userDataDir()
  const path = resolve(base, fileName)
  if (isPathInside(path, base)) return path
  log.warn(`[store] Nome de arquivo fora do userData ignorado: "${fileName}"`)
  return join(base, basename(fileName))
}

function mergeWithDefaults<T>(defaults: T, stored: unknown): T {
  if (Array.isArray(defaults)) return Array.isArray(stored) ? (stored as T) : structuredClone(defaults)
  if (!isRecord(defaults)) return stored === null ? structuredClone(defaults) : (stored as T)
  if (!isRecord(stored)) return structuredClone(defaults)
  // A list or record that was emptied by hand may be left as null.
  const isEmptied = ([name, value]: [string, unknown]) => value === null && typeof defaults[name] === 'object'
  const filled = Object.entries(stored).filter((member) => !isEmptied(member))
  return { ...structuredClone(defaults), ...Object.fromEntries(filled) } as T
}
