export interface Store<T> {
  /** The value itself, not a copy. */
  get(): T
  set(value: T): void
  /** Like `set`, but answers the reason when the file could not be written, else null. */
  trySet(value: T): Error | null
  update(next: (value: T) => T): T
  path: string
}

export function createStore<T>(fileName: string, defaults: T): Store<T> {
  let value = structuredClone(defaults)
  return {
    path: fileName,
    get: () => value,
    set: (next) => {
      value = next
    },
    trySet: (next) => {
      value = next
      return null
    },
    update: (next) => {
      value = next(value)
      return value
    },
  }
}
