import type { StartedJob } from '../../shared/jobs'
import type { IpcResult } from '../../shared/result'
import {
  type PackageUpdateRequest,
  type PyInfo,
  type RPackageStatus,
  type SetupState,
  type SetupStepId,
  withoutPython,
} from '../../shared/runtimes'
import { indisponivel } from '../app'

/** The packages that analyses may use; the record of a run's environment names those that are installed. */
export const REQUIRED_PACKAGES: readonly { name: string }[] = [
  { name: 'RNifti' },
  { name: 'oro.nifti' },
  { name: 'oro.dicom' },
  { name: 'jsonlite' },
  { name: 'reticulate' },
  { name: 'MASS' },
  { name: 'car' },
  { name: 'effectsize' },
  { name: 'boot' },
  { name: 'glmnet' },
  { name: 'randomForest' },
  { name: 'e1071' },
  { name: 'caret' },
  { name: 'pROC' },
  { name: 'ROCR' },
  { name: 'cluster' },
  { name: 'factoextra' },
  { name: 'mgcv' },
  { name: 'lme4' },
  { name: 'BayesFactor' },
  { name: 'rstanarm' },
  { name: 'signal' },
  { name: 'eegkit' },
  { name: 'edfReader' },
  { name: 'ggplot2' },
  { name: 'gridExtra' },
  { name: 'corrplot' },
  { name: 'knitr' },
  { name: 'rmarkdown' },
  { name: 'torch' },
]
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

export async function checkPackages(): Promise<IpcResult<RPackageStatus[]>> {
  return indisponivel()
}

export async function installPackages(_names: string[]): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}

export async function listPackages(): Promise<IpcResult<unknown>> {
  return indisponivel()
}

export async function checkUpdates(_force = false): Promise<IpcResult<unknown>> {
  return indisponivel()
}

export async function updatePackages(_request: PackageUpdateRequest): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}

export async function runCompatibilityCheck(): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}

export function estadoDoPreparo(): SetupState {
  return {
    ativo: false,
    passos: [],
    progresso: 0,
    pronto: false,
    primeiraExecucao: false,
    plataforma: 'outro',
  }
}

export async function executarPreparo(_steps?: SetupStepId[]): Promise<IpcResult> {
  return indisponivel()
}

export function cancelarPreparo(): void {}

export function marcarPreparoVisto(): void {}
