import { pause } from '../../app'

/** Comparing two names takes a while, and a folder may hold a hundred thousand. */
const RUN_LENGTH = 5000

/** Sorts without keeping others waiting: short runs first, which are then joined two by two. */
export async function sortInTurns<T>(items: T[], compare: (a: T, b: T) => number): Promise<T[]> {
  let runs: T[][] = [[]]
  for (let i = 0; i < items.length; i += RUN_LENGTH) {
    runs.push(items.slice(i, i + RUN_LENGTH).sort(compare))
    await pause.ifDue()
  }
  while (runs.length > 1) {
    const joined: T[][] = []
    for (let i = 0; i < runs.length; i += 2) {
      // The built-in sort goes only once through what is sorted already.
      joined.push([...runs[i]!, ...(runs[i + 1] ?? [])].sort(compare))
      await pause.ifDue()
    }
    runs = joined
  }
  return runs[0]!
}
