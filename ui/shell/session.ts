import { useStore } from './store'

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
