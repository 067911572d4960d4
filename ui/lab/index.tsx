import { Placeholder } from '../shell/Placeholder'

export function LabView() {
  return <Placeholder />
}
