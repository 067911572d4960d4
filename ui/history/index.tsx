import { Placeholder } from '../shell'

export function HistoryView() {
  return <Placeholder />
}
