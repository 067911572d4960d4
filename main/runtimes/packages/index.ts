/** The R and Python packages: which there are, installing and updating them, and whether every card runs with them. */
export { cancelCompatibilityCheck, runCompatibilityCheck } from './compatibility'
export { installPackages } from './installation'
export { checkUpdates, listPackages } from './inventory'
export { checkPackages, missingFor } from './r-packages'
export { REQUIRED_PACKAGES } from './required'
export { updatePackages } from './updates'
