import { Placeholder } from '../shell'

export function LibraryView() {
  return <Placeholder />
}
