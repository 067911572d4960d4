/*
 * Runs three busy loops at once and checks that timers still fire and the tasks alternate.
 */
import { expect, test } from 'vitest'
import { pause } from '.'

test('long tasks advance side by side while the event loop keeps turning', async () => {
  let turns = 0
  const clock = setInterval(() => turns++, 1)
  const order: string[] = []
  const work = async (name: string) => {
    for (let step = 0; step < 12; step++) {
      const end = performance.now() + 10
      while (performance.now() < end);
      await pause.ifDue()
      // Only a change of task is recorded: three tasks run in sequence would leave three entries.
      if (order.at(-1) !== name) order.push(name)
    }
  }
  await Promise.all([work('a'), work('b'), work('c')])
  clearInterval(clock)
  expect(turns).toBeGreaterThan(9)
  expect(order.length).toBeGreaterThan(9)
})
