import { Placeholder } from '../shell'

export function ViewerView() {
  return <Placeholder />
}
