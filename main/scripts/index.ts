/** The library of analysis cards: the built-in ones and the user's own. */
export { parseScriptHeader } from './header'
export { findMeta, listScripts, readScript } from './library'
export { createScript, duplicateScript, removeScript, saveUserCopy } from './user-cards'
export { MODEL_ID_RE } from './values'
