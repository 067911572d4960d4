import type { StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import type { RPackageStatus } from '../../../shared/runtimes'
import { indisponivel } from '../../app'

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

export async function checkPackages(): Promise<IpcResult<RPackageStatus[]>> {
  return indisponivel()
}

export async function installPackages(_names: string[]): Promise<IpcResult<StartedJob>> {
  return indisponivel()
}
