/** Makes a queue: what it is given runs one after the other. */
export function createTurns(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve()
  return (work) => {
    const result = last.then(work)
    // Keeps nothing of the result, which may be large.
    last = result.then(
      () => {},
      () => {},
    )
    return result
  }
}
