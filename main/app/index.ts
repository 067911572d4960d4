/** What every capability of the back end may use. */

export { pause } from './breathe'
export { isPathInside, safeResolve } from './containment'
export { emit } from './events'
export { log } from './logger'
export { modelsDir, paths } from './paths'
export { currentHost, perHost, useHost } from './platform'
export { defaultSettings, getSettings, onSettingsChanged, updateSettings } from './settings'
export { createStore, type Store } from './store'
export { idiomaAtual, idiomaDoSistema, numero, t, tn } from './translation'
export { indisponivel } from './unavailable'
export { writeFileAtomic } from './write-file-atomic'
