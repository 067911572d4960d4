/** Foreign formats, converted through R readers into the application's own. */
export { convertFile } from './convert-file'
export { needsConversion } from './needs'
export { convertedFrom } from './origin'
export { stateOf } from './target'
