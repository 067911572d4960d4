/** Foreign formats, converted through R readers into the application's own. */
export { type ConvertRequest, convertFile } from './convert-file'
export { needsConversion } from './needs'
export { stateOf } from './target'
