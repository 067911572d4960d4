import { Placeholder } from '../shell'

export function WorkspaceView() {
  return <Placeholder />
}
