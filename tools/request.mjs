// `npm run request`: see what it prints without words.
import build from './build.mjs'
import { setUp } from './setup.mjs'

setUp()
await build()
const { request } = await import('../dist/main/request.js')
process.exit(await request(process.argv.slice(2)))
