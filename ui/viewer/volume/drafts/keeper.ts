import type { DraftContent, DraftToKeep } from '../../../../shared/drafts'
import { api, type Ending, tellFailure } from '../../../shell'

/** After the first change that isn't kept yet. */
const WAIT_MS = 10_000

export type Content = DraftContent & Pick<DraftToKeep, 'proposal'>

/** One kind of work on one volume. */
interface Work extends Pick<DraftToKeep, 'kind' | 'of'> {
  /** Null when there is no longer any. `urgent`: it can't wait for a quiet moment. */
  read(urgent: boolean): Promise<Content | null>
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
  leave(ending: Ending): Promise<void>
}

/** Keeps unsaved work in the profile, never long after it has changed, and takes it away once it is saved. */
export function createKeeper({ kind, of, read }: Work): Keeper {
  let id: string = crypto.randomUUID()
  let isOnDisk = false
  /** Counts the changes; null when nothing is unsaved. */
  let changes: number | null = null
  let keptChanges = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasFailed = false
  /** One request after the other: what is forgotten must not come back. */
  let last = Promise.resolve()
  const inTurn = (work: () => Promise<void>) => {
    last = last.then(work).catch(tellOnce)
    return last
  }
  const tellOnce = (error: unknown) => {
    if (!hasFailed) tellFailure('nifti.rascunho.erro', error)
    hasFailed = true
  }

  const keep = async (urgent: boolean) => {
    const kept = changes
    if (kept === null || kept === keptChanges) return
    const content = await read(urgent)
    if (!content || changes === null) return
    const answer = await api.drafts.keep({ id, kind, of, ...content })
    if (!answer.ok) tellOnce(answer.error)
    else {
      isOnDisk = true
      keptChanges = kept
    }
    if (changes !== null && changes !== keptChanges) wait()
  }
  const wait = () => {
    timer ??= setTimeout(() => {
      timer = undefined
      inTurn(() => keep(false))
    }, WAIT_MS)
  }
  const forget = async () => {
    if (!isOnDisk) return
    isOnDisk = false
    await api.drafts.drop(id)
  }
  const stopWaiting = () => {
    clearTimeout(timer)
    timer = undefined
  }

  const keeper: Keeper = {
    change() {
      changes = Math.max(changes ?? 0, keptChanges) + 1
      wait()
    },
    settle() {
      if (changes === null) return
      changes = null
      stopWaiting()
      inTurn(forget)
    },
    adopt(draft) {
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
      // Whoever closes a document gives up what is in it. Whoever leaves the application may want it back.
      if (ending === 'close' || ending === 'convert') keeper.settle()
      else await keeper.flush()
      await last
    },
  }
  return keeper
}
