import { Placeholder } from '../shell'

export function CohortsView() {
  return <Placeholder />
}
