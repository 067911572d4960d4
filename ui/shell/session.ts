import { signedInPerson, useStore } from './store'

/**
 * Does something for as long as somebody is signed in: `start` is called at once if somebody is, and at each later
 * sign-in; what it answers is called at the sign-out. A capability's store loads and subscribes in it, and empties
 * itself behind the person who leaves.
 */
export function whileSignedIn(start: () => () => void) {
  let stop: (() => void) | null = null
  const follow = ({ auth }: Pick<ReturnType<typeof useStore.getState>, 'auth'>) => {
    if (auth.state === 'signed-in') stop ??= start()
    else {
      stop?.()
      stop = null
    }
  }
  follow(useStore.getState())
  useStore.subscribe(follow)
}

/** Calls `leave` when somebody else signs in than was signed in last: what is on the screen is that person's. */
export function whenOthersSignIn(leave: () => void) {
  let last = signedInPerson()
  useStore.subscribe(() => {
    const now = signedInPerson()
    if (now === null || now === last) return
    const isOther = last !== null
    last = now
    if (isOther) leave()
  })
}
