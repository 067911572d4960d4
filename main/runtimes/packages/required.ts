import type { TextKey } from '../../../shared/i18n'

export interface RequiredPackage {
  name: string
  /** What it is for. */
  purpose: TextKey
  /** Large, or for few: the first set-up of a machine may go without it. */
  optional: boolean
}

/** The R packages that analyses may use; the record of a run's environment names those that are installed. */
export const REQUIRED_PACKAGES: readonly RequiredPackage[] = [
  { name: 'RNifti', purpose: 'pacote.r.rnifti', optional: false },
  { name: 'oro.nifti', purpose: 'pacote.r.oro_nifti', optional: false },
  { name: 'oro.dicom', purpose: 'pacote.r.oro_dicom', optional: false },
  { name: 'jsonlite', purpose: 'pacote.r.jsonlite', optional: false },
  { name: 'reticulate', purpose: 'pacote.r.reticulate', optional: true },
  { name: 'MASS', purpose: 'pacote.r.mass', optional: false },
  { name: 'car', purpose: 'pacote.r.car', optional: false },
  { name: 'effectsize', purpose: 'pacote.r.effectsize', optional: false },
  { name: 'boot', purpose: 'pacote.r.boot', optional: false },
  { name: 'glmnet', purpose: 'pacote.r.glmnet', optional: false },
  { name: 'randomForest', purpose: 'pacote.r.randomforest', optional: false },
  { name: 'e1071', purpose: 'pacote.r.e1071', optional: false },
  { name: 'caret', purpose: 'pacote.r.caret', optional: true },
  { name: 'pROC', purpose: 'pacote.r.proc', optional: false },
  { name: 'ROCR', purpose: 'pacote.r.rocr', optional: false },
  { name: 'cluster', purpose: 'pacote.r.cluster', optional: false },
  { name: 'factoextra', purpose: 'pacote.r.factoextra', optional: true },
  { name: 'mgcv', purpose: 'pacote.r.mgcv', optional: false },
  { name: 'lme4', purpose: 'pacote.r.lme4', optional: false },
  { name: 'BayesFactor', purpose: 'pacote.r.bayesfactor', optional: false },
  { name: 'rstanarm', purpose: 'pacote.r.rstanarm', optional: true },
  { name: 'signal', purpose: 'pacote.r.signal', optional: false },
  { name: 'eegkit', purpose: 'pacote.r.eegkit', optional: true },
  { name: 'edfReader', purpose: 'pacote.r.edfreader', optional: true },
  { name: 'ggplot2', purpose: 'pacote.r.ggplot2', optional: false },
  { name: 'gridExtra', purpose: 'pacote.r.gridextra', optional: false },
  { name: 'corrplot', purpose: 'pacote.r.corrplot', optional: false },
  { name: 'knitr', purpose: 'pacote.r.knitr', optional: false },
  { name: 'rmarkdown', purpose: 'pacote.r.rmarkdown', optional: false },
  // After it, the cards that need it fetch another 200 MB.
  { name: 'torch', purpose: 'pacote.r.torch', optional: true },
  // What reads .mat, .mnc and .snirf files asks for it.
  { name: 'hdf5r', purpose: 'pacote.r.hdf5r', optional: true },
]
