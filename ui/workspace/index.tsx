import { Placeholder } from '../shell/Placeholder'

export function WorkspaceView() {
  return <Placeholder />
}
