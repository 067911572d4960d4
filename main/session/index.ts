/** The interactive R session: one R that remembers everything until it is closed. */
export { evalInSession } from './evaluation'
export { closeSession, interruptSession, startSession, stopSession } from './lifecycle'
export { loadImageIntoSession } from './loading'
export { getSessionState } from './state'
