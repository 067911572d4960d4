export { REditor } from './REditor'
