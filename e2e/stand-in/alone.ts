import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { startStandIn } from '.'
import { publishCran } from './cran'
import { madeUpDatasets } from './datasets'
import { publishPypi } from './pypi'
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
  publishPypi(standIn, Object.fromEntries(BASIC_WHEELS.map((name) => [name, { '1.0': '>=3' }])))
  publishCran(standIn, [
    ...['RNifti', 'oro.nifti', 'oro.dicom', 'signal', 'eegkit'].map((name) => ({ name })),
    { name: 'edfReader', c: 'This does not compile.' },
    { name: 'cluster', version: '99.0' },
  ])
  console.log('This plays the outside services until you stop it with Ctrl+C. In another terminal:')
  const environment = {
    // Empty packages must not take the place of a person's own.
    LUMACREST_USER_DATA: resolve('dist/stand-in-profile'),
    LUMACREST_STAND_IN: standIn.address,
    LUMACREST_MODELS_DATA: models,
    ...pip,
  }
  // The single quotes hold a value together in the shell, so a folder with a space in its path
  // stays one setting.
  const settings = Object.entries(environment).map(([name, value]) => `${name}='${value}'`)
  console.log(`${settings.join(' ')} npm start`)
}
