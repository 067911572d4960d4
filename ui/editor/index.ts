export type { REditorProps } from './props'
export { REditor } from './REditor'
