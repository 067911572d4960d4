import { Placeholder } from '../shell/Placeholder'

export function CohortsView() {
  return <Placeholder />
}
