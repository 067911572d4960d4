import type { DraftContent, DraftToKeep } from '../../shared/drafts'
import { api } from './api'
import type { Ending } from './leaving'
import { signedInPerson, tellFailure } from './store'

/** After a failure. */
const RETRY_MS = 30_000

export type KeptContent = DraftContent & Pick<DraftToKeep, 'proposal'>

/** One piece of work, which changes and is saved now and then. */
interface Work extends Pick<DraftToKeep, 'kind' | 'of'> {
  /** How long a change may wait. */
  waitMs: number
  /** Null when there is nothing to keep any more. `urgent`: it can't wait for a quiet moment. */
  read(urgent: boolean): Promise<KeptContent | null>
}

export interface Keeper {
  /** There is unsaved work, and it is another than before. */
  change(): void
  /** It is saved, or given up. */
  settle(): void
  /** The work comes from this draft, which goes on with it. */
  adopt(id: string): void
  /** Keeps at once what isn't kept yet. */
  flush(): Promise<void>
  /** What a stake does when the person leaves it. */
  leave(ending: Ending): Promise<void>
}

/** Keeps unsaved work in the profile, never long after it has changed, and takes it away once it is saved. */
export function createKeeper({ kind, of, waitMs, read }: Work): Keeper {
  let id: string = crypto.randomUUID()
  let isOnDisk = false
  let counted = 0
  /** Who did it. */
  let person: number | null = null
  /** How many changes there were up to the last one; null when nothing is unsaved. */
  let changes: number | null = null
  let keptChanges = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let isTold = false
  /** One request after the other: what is forgotten must not come back. */
  let last = Promise.resolve()

  const inTurn = (work: () => Promise<void>) => {
    last = last.then(work).catch(fail)
    return last
  }
  const fail = (error: unknown) => {
    if (!isTold) tellFailure('aviso.rascunho', error)
    isTold = true
    if (changes !== null) wait(RETRY_MS)
  }
  const wait = (ms: number) => {
    timer ??= setTimeout(() => {
      timer = undefined
      inTurn(() => keep(false))
    }, ms)
  }
  const stopWaiting = () => {
    clearTimeout(timer)
    timer = undefined
  }
  const keep = async (urgent: boolean) => {
    const version = changes
    if (version === null || version === keptChanges) return
    const content = await read(urgent)
    if (!content || changes === null || person === null) return
    const answer = await api.drafts.keep({ id, kind, of, person, ...content })
    if (!answer.ok) return fail(answer.error)
    isOnDisk = true
    keptChanges = version
    if (changes !== null && changes !== version) wait(waitMs)
  }
  const forget = async () => {
    if (!isOnDisk) return
    isOnDisk = false
    await api.drafts.drop(id)
  }

  const keeper: Keeper = {
    change() {
      if (changes === null) person = signedInPerson()
      changes = ++counted
      wait(waitMs)
    },
    settle() {
      if (changes === null) return
      changes = null
      stopWaiting()
      inTurn(forget)
    },
    adopt(draft) {
      person ??= signedInPerson()
      changes ??= keptChanges
      inTurn(async () => {
        await forget()
        id = draft
        isOnDisk = true
      })
    },
    flush() {
      stopWaiting()
      return inTurn(() => keep(true))
    },
    async leave(ending) {
      // Whoever leaves the application may want it back. Whoever closes a document gives up what is in it.
      if (ending === 'quit' || ending === 'sign-out' || ending === 'reload') keeper.flush()
      else keeper.settle()
      await last
    },
  }
  return keeper
}
