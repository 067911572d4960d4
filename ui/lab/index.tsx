import { Placeholder } from '../shell'

export function LabView() {
  return <Placeholder />
}
