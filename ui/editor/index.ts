export { inserirNoCursor, insertInLines, selecaoDoEditor, substituirNoEditor } from './area'
export { REditor } from './REditor'
