import { Placeholder } from '../shell/Placeholder'

export function HistoryView() {
  return <Placeholder />
}
