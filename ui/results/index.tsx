import { Placeholder } from '../shell'

export function ResultsView() {
  return <Placeholder />
}
