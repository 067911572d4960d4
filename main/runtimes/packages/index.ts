export { runCompatibilityCheck } from './compatibility'
export { checkUpdates, listPackages } from './inventory'
export { checkPackages, installPackages, REQUIRED_PACKAGES } from './r-packages'
export { updatePackages } from './updates'
