import { Placeholder } from '../shell/Placeholder'

export function LibraryView() {
  return <Placeholder />
}
