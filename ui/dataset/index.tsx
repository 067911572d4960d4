import { Placeholder } from '../shell/Placeholder'

export function DatasetView() {
  return <Placeholder />
}
