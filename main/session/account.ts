import { perHost } from '../app'
import { getStatus } from '../portal'
import { stopSession } from './lifecycle'

const session = perHost(() => ({ account: null as string | null, handover: Promise.resolve() }))

/** Whose objects and commands the session holds; null before anybody has used it. */
export function accountOfSession(): string | null {
  return session().account
}

/** Somebody else's session ends before the person who is signed in now can look into it. */
export async function belongToAccount(): Promise<void> {
  const status = getStatus()
  if (status.state !== 'signed-in') return
  const { portalUrl, user } = status.session
  const account = `${portalUrl} ${user.id}`
  const now = session()
  if (now.account !== null && now.account !== account) now.handover = stopSession()
  now.account = account
  await now.handover
}
