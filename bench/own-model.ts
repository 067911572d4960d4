import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { runCard } from '../tools/card-runner'
import { readCards } from '../tools/cards.mjs'

/** The library's Python programs. */
export const programs = resolve('r-library/lib/python')

export function python(words: string[], cwd = '.'): string {
  return execFileSync('/usr/bin/python3', ['-B', ...words], { cwd, encoding: 'utf8' })
}

/** Random weights of the published size, made by a program of r-library/tests, under the model's id. */
export function makeModel(id: string, program: string) {
  const folder = mkdtempSync(join(tmpdir(), `${id}-bench-`))
  const weights = join(folder, id, 'model.safetensors')
  mkdirSync(join(folder, id))
  writeFileSync(join(folder, id, 'provenance.json'), '{}')
  python([program, weights, programs, 'full'], 'r-library/tests')

  /** Runs a card that uses the model, and answers the milliseconds that it took. */
  async function run(cardId: string, file: string): Promise<number> {
    process.env.TV_MODELOS_DIR = folder
    process.env.TV_PYTHON = '/usr/bin/python3'
    const card = readCards('r-library').find((each) => each.id === cardId)!
    const { seconds, exitCode, console, folder: job } = await runCard({ card, files: [file] })
    if (exitCode !== 0) throw new Error(console)
    rmSync(job, { recursive: true })
    return 1000 * seconds
  }
  return { folder, weights, run }
}
