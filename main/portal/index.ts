/** The researcher's account: sign-in, its offline grace, and the history that the portal keeps of it. */

export { checkPortal } from './client'
export { accountRequest, getStatus, getToken, hasBeenSignedIn } from './held-session'
export { fetchHistory, logDownload, logSearch } from './history'
export { login, logout, refresh, startPeriodicRevalidation } from './session'
