/** What every capability of the back end may use. */

export { pause } from './breathe'
export {
  type Child,
  type ChildEnd,
  captureChild,
  startChild,
} from './children'
export { isPathInside, MAX_CAMINHO, realPlace, safeResolve } from './containment'
export { changedSince, currentDigest, fileMark, type KnownDigest, markOf, readDigest } from './current-digest'
export { chooseFile, chooseFolder, pickFiles, saveFile } from './dialogs'
export { digestOf, digestOfPieces, type FileDigest, sha256DoConteudo } from './digest'
export { diskReason } from './disk-reason'
export { environmentText, standInFor } from './environment'
export { emit } from './events'
export { findOnPath, isExecutableFile, normalizeExecutablePath, systemTool } from './executables'
export { fileReasonOf } from './file-reason'
export { formatSize } from './format-size'
export { LineCutter } from './lines'
export { log } from './logger'
export { createMainWindow, getMainWindow } from './main-window'
export { reasonOfNetwork, sendRequest, useSender } from './network'
export { modelsDir, paths } from './paths'
export { currentHost, hostFolder, perHost, useHost } from './platform'
export { readAt } from './read-at'
export { readJson } from './read-json'
export { readRegularFile } from './read-regular-file'
export { encodeRecords } from './record-list'
export { codeOf, dataOf, envelope, Refusal } from './refusal'
export { replaceFile } from './replace-file'
export { registerAction, registrarResult, registrarValor } from './requests/register'
export * from './requests/validators'
export { getSettings, onSettingsChanged, updateSettings } from './settings'
export { requireAnswers } from './shares'
export { TERMINATE_AND_KILL } from './stop-ladder'
export { createStore, type Store } from './store'
export {
  discardPart,
  openFollowing,
  TransferFailure,
  transfer,
} from './transfer'
export { idiomaAtual, numero, t, tn } from './translation'
export { createTurns } from './turns'
export { writablePlace } from './writable-place'
export { writeFileAtomic, writeLargeFileAtomic } from './write-file-atomic'
