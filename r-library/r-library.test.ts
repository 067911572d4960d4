import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

/** Each R file of tests/ and tests/cards/ is a program that fails by ending with an error. */
const folder = fileURLToPath(new URL('tests', import.meta.url))
const cards = readdirSync(join(folder, 'cards')).map((name) => `cards/${name}`)

for (const file of [...readdirSync(folder), ...cards].filter((name) => name.endsWith('.R'))) {
  // Some register whole volumes, which takes minutes while others keep the machine busy.
  test.concurrent(`r-library/tests/${file}`, { timeout: 1_200_000 }, async () => {
    expect(await run(join(folder, file))).toBe('')
  })
}

/** What the program printed when it failed; nothing when it passed. */
function run(file: string): Promise<string> {
  // Many programs run side by side: threads of the linear algebra would only wait for each other.
  const threads = { OPENBLAS_NUM_THREADS: '1', OMP_NUM_THREADS: '1' }
  const env = { ...process.env, ...threads, TV_LIB_DIR: join(folder, '../lib'), LC_ALL: 'C.UTF-8' }
  const child = spawn('Rscript', ['--no-save', file], { cwd: folder, env })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      output += text
    })
  }
  return new Promise((done) => child.on('close', (code) => done(code === 0 ? '' : output || `exit code ${code}`)))
}
