import { Placeholder } from '../shell'

export function PlaygroundView() {
  return <Placeholder />
}
