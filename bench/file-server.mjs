// The outside services in a process of their own, with the files that downloads.bench.ts fetches.
import { runnerImport } from 'vite'

const { module } = await runnerImport('./bench/downloads-data.ts')
process.send(await module.serve())
process.on('disconnect', () => process.exit())
