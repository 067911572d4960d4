import { Placeholder } from '../shell/Placeholder'

export function ViewerView() {
  return <Placeholder />
}
