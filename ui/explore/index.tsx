import { Placeholder } from '../shell'

export function ExploreView() {
  return <Placeholder />
}
