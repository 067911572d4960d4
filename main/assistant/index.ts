/** The assistant that writes R: what it learns of the data, and what it answers. */
export { scanFolder } from './scan'
export { generate, status } from './service'
