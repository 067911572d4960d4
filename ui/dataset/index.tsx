import { Placeholder } from '../shell'

export function DatasetView() {
  return <Placeholder />
}
