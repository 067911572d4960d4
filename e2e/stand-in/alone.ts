import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { startStandIn } from '.'
import { madeUpDatasets } from './datasets'
import { publishWeights } from './weights'

/** `npm run stand-in`: runs until it is stopped. */
export async function standAlone(): Promise<void> {
  // Slow enough to watch a download.
  const standIn = await startStandIn({ bytesPerSecond: 20_000_000 })
  standIn.publish(...madeUpDatasets())
  const models = resolve('dist/stand-in-models.json')
  writeFileSync(models, JSON.stringify(publishWeights(standIn)))
  console.log('This plays the outside services until you stop it with Ctrl+C. In another terminal:')
  console.log(`LUMACREST_STAND_IN=${standIn.address} LUMACREST_MODELS_DATA='${models}' npm start`)
}
