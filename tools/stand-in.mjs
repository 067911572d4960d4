// `npm run stand-in`: plays the outside services, for trials without a network.
import build from './build.mjs'
import { setUp } from './setup.mjs'

setUp()
await build()
const { standAlone } = await import('../dist/main/stand-in.js')
await standAlone()
