export { REditor, type REditorProps } from './REditor'
