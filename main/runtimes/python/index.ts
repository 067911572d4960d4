import type { StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import { type PyInfo, withoutPython } from '../../../shared/runtimes'
import { indisponivel } from '../../app'

export const PY_PACKAGES: readonly { name: string }[] = [
  { name: 'numpy' },
  { name: 'scipy' },
  { name: 'nibabel' },
  { name: 'h5py' },
  { name: 'pydicom' },
  { name: 'mne' },
  { name: 'scikit-image' },
  { name: 'scikit-learn' },
  { name: 'pandas' },
  { name: 'matplotlib' },
  { name: 'nilearn' },
  { name: 'dipy' },
  { name: 'antspyx' },
  { name: 'onnxruntime' },
  { name: 'torch' },
  { name: 'safetensors' },
]

export async function detectPython(_force = false): Promise<PyInfo> {
  return getPyInfo()
}

/** The last detection, without looking again. */
export function getPyInfo(): PyInfo {
  return withoutPython()
}

export async function setPythonPath(_path: string): Promise<PyInfo> {
  return detectPython()
}

export async function setupManagedEnv(): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}

export async function installPython(_names: string[]): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}

/** True when the id was that of a process of this capability, which is then being stopped. */
export async function cancelRuntimeJob(_id: string): Promise<boolean> {
  return false
}
