/** What every capability of the back end may use. */

export { emit } from './events'
export { log } from './logger'
export { isPathInside, paths, safeResolve } from './paths'
export { currentHost, useHost } from './platform'
export { getSettings, onSettingsChanged, updateSettings } from './settings'
export { createStore, type Store } from './store'
export { idiomaAtual, idiomaDoSistema, numero, t, tn } from './translation'
export { indisponivel } from './unavailable'
