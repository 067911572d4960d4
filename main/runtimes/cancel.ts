import { cancelCompatibilityCheck } from './packages'
import { cancelPythonJob } from './python'

/** True when the id was that of a process of this capability, which is then being stopped. */
export async function cancelRuntimeJob(id: string): Promise<boolean> {
  return cancelPythonJob(id) || cancelCompatibilityCheck(id)
}
