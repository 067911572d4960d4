import { Placeholder } from '../shell/Placeholder'

export function ModelsView() {
  return <Placeholder />
}
