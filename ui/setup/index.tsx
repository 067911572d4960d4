import { Placeholder } from '../shell'

export function SetupView() {
  return <Placeholder />
}
