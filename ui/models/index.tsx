import { Placeholder } from '../shell'

export function ModelsView() {
  return <Placeholder />
}
