import { Placeholder } from '../shell/Placeholder'

export function ResultsView() {
  return <Placeholder />
}
