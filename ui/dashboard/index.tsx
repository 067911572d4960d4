import { Placeholder } from '../shell'

export function DashboardView() {
  return <Placeholder />
}
