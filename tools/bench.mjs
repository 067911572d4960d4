// `npm run bench`: the hot paths of bench/, each beside an independent tool. Words choose files.
import build from './build.mjs'
import { setUp } from './setup.mjs'

setUp()
await build()
const { runnerImport } = await import('vite')
const { module } = await runnerImport('./bench/frame.ts')
process.exit((await module.runBenchmarks(process.argv.slice(2))) ? 0 : 1)
