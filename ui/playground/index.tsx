import { Placeholder } from '../shell/Placeholder'

export function PlaygroundView() {
  return <Placeholder />
}
