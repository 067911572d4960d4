import { Placeholder } from '../../shell'
import type { RuntimeTabProps } from './RuntimeTab'
import './runtimes.css'

export { RuntimeTab } from './RuntimeTab'

/** The Python that AI models run with. */
export function PythonTab(_: Omit<RuntimeTabProps, 'rInfo'>) {
  return <Placeholder />
}

/** The packages of both, with what is missing or outdated. */
export function PackagesTab(_: Pick<RuntimeTabProps, 'rInfo'>) {
  return <Placeholder />
}
