import { Placeholder } from '../shell/Placeholder'

export function DashboardView() {
  return <Placeholder />
}
