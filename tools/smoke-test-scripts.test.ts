/*
 * Runs the smoke test in a process of its own and holds the lines it prints against the cards that
 * readCards finds.
 */
import { execFile } from 'node:child_process'
import { expect, test } from 'vitest'
import { readCards } from './cards.mjs'

test('every card runs on its quick samples', { timeout: 1_800_000 }, async () => {
  const output = await new Promise<string>((done) => {
    // The error is passed over: the script exits with 1 when a card fails, and its output must be
    // judged then too.
    execFile(process.execPath, ['tools/smoke-test-scripts.mjs', '--quick'], (_, text) => done(text))
  })
  const cards = readCards('r-library')
  const [header, ...lines] = output.split('\n')
  expect(header).toBe(`Testando ${cards.length} scripts`)
  expect(lines.filter((line) => /^ {2}[a-z0-9-]{2,61} ?[✓·◐✗]/.test(line))).toHaveLength(cards.length)
  expect(output).not.toContain('✗')
})
