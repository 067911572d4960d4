import type { AppInfo } from '../../shared/app'
import type { RInfo } from '../../shared/r'
import { Placeholder } from '../shell'

export interface RuntimeTabProps {
  rInfo: RInfo | null
  appInfo: AppInfo | null
  onOpenExternal: (address: string) => Promise<void>
}

/** The R that analyses run with. */
export function RuntimeTab(_: RuntimeTabProps) {
  return <Placeholder />
}

/** The Python that AI models run with. */
export function PythonTab(_: Omit<RuntimeTabProps, 'rInfo'>) {
  return <Placeholder />
}

/** The packages of both, with what is missing or outdated. */
export function PackagesTab(_: Pick<RuntimeTabProps, 'rInfo'>) {
  return <Placeholder />
}
