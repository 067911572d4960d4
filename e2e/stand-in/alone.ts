import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { startStandIn } from '.'
import { madeUpDatasets } from './datasets'
import { publishWeights } from './weights'
import { BASIC_WHEELS, publishWheels } from './wheels'

/** `npm run stand-in`: runs until it is stopped. */
export async function standAlone(): Promise<void> {
  // Slow enough to watch a download.
  const standIn = await startStandIn({ bytesPerSecond: 20_000_000 })
  standIn.publish(...madeUpDatasets())
  const models = resolve('dist/stand-in-models.json')
  writeFileSync(models, JSON.stringify(publishWeights(standIn)))
  const pip = await publishWheels(resolve('dist/stand-in-wheels'), BASIC_WHEELS)
  console.log('This plays the outside services until you stop it with Ctrl+C. In another terminal:')
  const environment = { LUMACREST_STAND_IN: standIn.address, LUMACREST_MODELS_DATA: models, ...pip }
  const settings = Object.entries(environment).map(([name, value]) => `${name}='${value}'`)
  console.log(`${settings.join(' ')} npm start`)
}
