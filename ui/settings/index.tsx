import { Placeholder } from '../shell'

export function SettingsView() {
  return <Placeholder />
}
