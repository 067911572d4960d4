import { Placeholder } from '../shell/Placeholder'

export function SetupView() {
  return <Placeholder />
}
