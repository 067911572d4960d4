/**
 * What JSON cannot write, taken out of a value before it is written and put back after it is read. Each
 * special value is listed with its path; the bytes of typed arrays go beside the text.
 */
export type Special = [path: Path, type: string, byteLength?: number]
type Path = (string | number)[]

const CONSTANTS = new Map<string, unknown>([
  ['NaN', Number.NaN],
  ['Infinity', Number.POSITIVE_INFINITY],
  ['-Infinity', Number.NEGATIVE_INFINITY],
  ['-0', -0],
  ['undefined', undefined],
])

const VIEWS = new Map<string, (buffer: ArrayBuffer) => unknown>([
  ['ArrayBuffer', (buffer) => buffer],
  ['DataView', (buffer) => new DataView(buffer)],
  ['Int8Array', (buffer) => new Int8Array(buffer)],
  ['Uint8Array', (buffer) => new Uint8Array(buffer)],
  ['Uint8ClampedArray', (buffer) => new Uint8ClampedArray(buffer)],
  ['Int16Array', (buffer) => new Int16Array(buffer)],
  ['Uint16Array', (buffer) => new Uint16Array(buffer)],
  ['Int32Array', (buffer) => new Int32Array(buffer)],
  ['Uint32Array', (buffer) => new Uint32Array(buffer)],
  ['Float32Array', (buffer) => new Float32Array(buffer)],
  ['Float64Array', (buffer) => new Float64Array(buffer)],
  ['BigInt64Array', (buffer) => new BigInt64Array(buffer)],
  ['BigUint64Array', (buffer) => new BigUint64Array(buffer)],
])

/**
 * `plain` can be written as JSON: it is the value itself, or a copy wherever arrays had to leave. Throws for
 * a Map, a function and whatever else would be lost.
 */
export function withoutSpecial(value: unknown): { plain: unknown; special: Special[]; parts: Uint8Array[] } {
  const special: Special[] = []
  const parts: Uint8Array[] = []
  const path: Path = []

  function visit(item: unknown, depth: number): unknown {
    const type = typeof item
    if (type === 'string' || type === 'boolean' || item === null) return item
    if (type === 'number' || type === 'undefined') {
      if (!Number.isFinite(item)) special.push([path.slice(0, depth), String(item)])
      else if (Object.is(item, -0)) special.push([path.slice(0, depth), '-0'])
      return item
    }
    if (Array.isArray(item)) return visitList(item, depth)
    if (type === 'object') {
      const tag = Object.prototype.toString.call(item).slice(8, -1)
      if (VIEWS.has(tag)) return takeOut(item as ArrayBuffer | ArrayBufferView, tag, depth)
      if (isRecord(item as object)) return visitRecord(item as Record<string, unknown>, depth)
    }
    throw new TypeError(`${nameOf(item)} cannot be sent (at ${path.slice(0, depth).join('.')})`)
  }

  function visitList(list: unknown[], depth: number): unknown[] {
    let plain = list
    for (let i = 0; i < list.length; i++) {
      path[depth] = i
      const item = visit(list[i], depth + 1)
      if (typeof item === 'object' && item !== list[i]) {
        if (plain === list) plain = list.slice()
        plain[i] = item
      }
    }
    return plain
  }

  function visitRecord(record: Record<string, unknown>, depth: number): Record<string, unknown> {
    let plain = record
    for (const key of Object.keys(record)) {
      path[depth] = key
      const before = record[key]
      const item = visit(before, depth + 1)
      if (typeof item === 'object' && item !== before) {
        // Without a prototype, "__proto__" is a key like any other.
        if (plain === record) plain = Object.assign(Object.create(null), record)
        plain[key] = item
      }
    }
    return plain
  }

  function takeOut(item: ArrayBuffer | ArrayBufferView, tag: string, depth: number): null {
    const bytes = ArrayBuffer.isView(item)
      ? new Uint8Array(item.buffer, item.byteOffset, item.byteLength)
      : new Uint8Array(item)
    special.push([path.slice(0, depth), tag, bytes.length])
    parts.push(bytes)
    return null
  }

  return { plain: visit(value, 0), special, parts }
}

/** Puts the special values back into `root`, the arrays still empty; answers their bytes, to be filled. */
export function restoreSpecial(root: object, special: Special[]): Uint8Array[] {
  const parts: Uint8Array[] = []
  for (const [path, type, byteLength] of special) {
    let value = CONSTANTS.get(type)
    const view = VIEWS.get(type)
    if (view) {
      const buffer = new ArrayBuffer(byteLength!)
      parts.push(new Uint8Array(buffer))
      value = view(buffer)
    }
    put(root, path, value)
  }
  return parts
}

function put(root: object, path: Path, value: unknown): void {
  let owner = root as Record<string | number, unknown>
  for (const key of path.slice(0, -1)) {
    if (!Object.hasOwn(owner, key)) throw new Error(`No value at ${path.join('.')}`)
    owner = owner[key] as Record<string | number, unknown>
  }
  Object.defineProperty(owner, path.at(-1)!, { value, enumerable: true, configurable: true, writable: true })
}

/** A plain record, also one that was made in another realm. */
function isRecord(value: object): boolean {
  const prototype = Object.getPrototypeOf(value)
  return prototype === null || Object.getPrototypeOf(prototype) === null
}

function nameOf(value: unknown): string {
  return typeof value === 'object' ? (value?.constructor?.name ?? 'This object') : `A ${typeof value}`
}
