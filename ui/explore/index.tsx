import { Placeholder } from '../shell/Placeholder'

export function ExploreView() {
  return <Placeholder />
}
