export { inserirEmLinhas, inserirNoCursor, selecaoDoEditor, substituirNoEditor } from './area'
export { REditor } from './REditor'
