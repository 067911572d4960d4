// `npm test`: everything that must hold, on any machine. Words after "--" choose test files by their path.
import build from './build.mjs'
import { npm, run, setUp } from './setup.mjs'

setUp({ tests: true })
const chosen = process.argv.slice(2)
if (!chosen.length) npm('run', '--silent', 'check')
await build()
run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...chosen])
