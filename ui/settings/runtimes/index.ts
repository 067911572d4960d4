export { PackagesTab } from './PackagesTab'
export { PythonTab } from './PythonTab'
export { RuntimeTab, searchR } from './RuntimeTab'
