import { startStandIn } from '.'
import { madeUpDatasets } from './datasets'

/** `npm run stand-in`: runs until it is stopped. */
export async function standAlone(): Promise<void> {
  const standIn = await startStandIn()
  standIn.publish(...madeUpDatasets())
  console.log(`The outside services are played at ${standIn.address} until you stop this with Ctrl+C.`)
  console.log(`In another terminal: LUMACREST_STAND_IN=${standIn.address} npm start`)
}
