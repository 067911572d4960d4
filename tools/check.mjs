// `npm run check`: all that can be said of the sources without running them. The checks run side by side, and each
// shows its output when it is done.
import { spawn } from 'node:child_process'
import { generate } from './generate.mjs'
import { root } from './setup.mjs'

const inColour = Boolean(process.stdout.isTTY)
const CHECKS = [
  ['node_modules/typescript/bin/tsc', '-p', '.', '--pretty', String(inColour)],
  ['node_modules/typescript/bin/tsc', '-p', 'ui', '--pretty', String(inColour)],
  ['node_modules/@biomejs/biome/bin/biome', 'check', '.', `--colors=${inColour ? 'force' : 'off'}`],
  ['tools/imports.mjs'],
]

// The compilers need what is generated.
const problems = generate()
for (const problem of problems) console.error(problem)
const passed = await Promise.all(CHECKS.map(runCheck))
if (problems.length || passed.includes(false)) process.exitCode = 1

/** Answers whether it found nothing. */
async function runCheck(args) {
  const child = spawn(process.execPath, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] })
  const output = []
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (bytes) => output.push(bytes))
  const status = await new Promise((done) => child.once('close', done))
  process.stdout.write(Buffer.concat(output))
  return status === 0
}
