export { mayShowPicture } from './pictures'
export { startApplication } from './start-up'
export { windowTexts } from './window-texts'
