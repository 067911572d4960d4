/** What `prepareCaller` leaves in the page for us to call. */
export type Caller = (member: string, args: unknown[]) => Promise<string>

export interface CallablePage {
  lumacrest: object
  /** Calls a channel that the page's object doesn't expose. */
  invoke(channel: string, args: unknown[]): Promise<unknown>
  /** Takes one push event as JSON. */
  report(json: string): void
}

/**
 * Makes the function that calls members of `lumacrest` in the page and describes their answers as JSON.
 * It is sent to the page as text, so it may use nothing from outside itself.
 */
export function prepareCaller({ lumacrest, invoke, report }: CallablePage): Caller {
  // biome-ignore lint/suspicious/noExplicitAny: members are found by their names.
  type Any = any
  const FINAL = ['succeeded', 'failed', 'canceled']
  const answers: Any[] = []

  function describe(value: Any): unknown {
    if (typeof value === 'number') return Number.isFinite(value) ? value : String(value)
    if (typeof value === 'bigint') return String(value)
    if (typeof value !== 'object' || value === null) return value
    if (value instanceof ArrayBuffer) return describeNumbers(new Uint8Array(value), 'ArrayBuffer')
    if (ArrayBuffer.isView(value)) return describeNumbers(value as Any, value.constructor.name)
    if (Array.isArray(value)) return value.map(describe)
    return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, describe(inner)]))
  }

  /** Values that are not numbers (NaN) are left out of the figures and counted. */
  function describeNumbers(values: ArrayLike<number | bigint>, type: string) {
    let min = Number.POSITIVE_INFINITY
    let max = Number.NEGATIVE_INFINITY
    let sum = 0
    let nan = 0
    for (let i = 0; i < values.length; i++) {
      const value = Number(values[i])
      if (Number.isNaN(value)) nan++
      else {
        if (value < min) min = value
        if (value > max) max = value
        sum += value
      }
    }
    const count = values.length - nan
    const figures = count ? { min, max, mean: sum / count } : { min: null, max: null, mean: null }
    const first = Array.from({ length: Math.min(8, values.length) }, (_, i) => describe(values[i]))
    return {
      $array: type,
      length: values.length,
      ...(describe(figures) as object),
      first,
      ...(nan > 0 && { nan }),
    }
  }

  /** Puts earlier answers where "$0.data.id" and the like stand. */
  function fill(value: Any): Any {
    if (typeof value === 'string') {
      const reference = /^\$(\d+)((?:\.[^.]+)*)$/.exec(value)
      if (!reference) return value
      const names = reference[2]!.split('.').slice(1)
      const found = names.reduce((inner: Any, name) => inner?.[name], answers[Number(reference[1])])
      if (found === undefined) throw new Error(`Nothing stands at ${value}`)
      return found
    }
    if (Array.isArray(value)) return value.map(fill)
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, fill(inner)]))
  }

  async function untilFinal(jobId: string): Promise<unknown> {
    for (;;) {
      const answer = await (lumacrest as Any).jobs.get(jobId)
      if (!answer.ok || FINAL.includes(answer.data.state)) return answer
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  }

  function call(member: string, args: Any[]): Promise<unknown> {
    if (member === '$end') return untilFinal(args[0])
    if (member.includes(':')) return invoke(member, args)
    const names = member.split('.')
    const owner = names.slice(0, -1).reduce((inner: Any, name) => inner?.[name], lumacrest)
    const called = owner?.[names.at(-1)!]
    if (typeof called !== 'function') throw new Error(`lumacrest has no member ${member}`)
    return called.apply(owner, args)
  }

  function subscribe(group: Any, path: string): void {
    for (const [name, member] of Object.entries<Any>(group)) {
      if (typeof member === 'object') subscribe(member, `${path}${name}.`)
      else if (/^on[A-Z]/.test(name)) {
        member((payload: unknown) =>
          report(JSON.stringify({ event: path + name, payload: describe(payload) })),
        )
      }
    }
  }

  subscribe(lumacrest, '')
  return async (member, args) => {
    const answer = await call(member, fill(args))
    answers.push(answer)
    return JSON.stringify(describe(answer)) ?? 'null'
  }
}
