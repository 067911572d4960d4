import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import {
  type Decisions,
  gravarRascunho,
  join,
  lerRascunho,
  NONE,
  type ReviewDecision,
  sameReviewer,
} from './decisions'
import { setUnnamed, useUnnamed } from './unnamed'

/** Whoever types nothing for so long has written the name. */
const STANDS_MS = 1000

/** Whose decisions on which queue are on the screen. They are kept as `own` and `brought` together. */
interface Sitting {
  path: string
  /** Empty until a name stands. */
  reviewer: string
  own: Decisions
  /** Decided before the name was typed. Until its field is left they go along to the name that it becomes. */
  brought: Decisions
  /** An earlier sitting is back. */
  restored: boolean
  /** Another number when the review begins or goes on somewhere else. */
  start: number
}

export interface Review extends Omit<Sitting, 'path' | 'brought'> {
  decisions: Decisions
  /** The window's storage took the decisions. */
  isStored: boolean
  decide(code: string, decision: ReviewDecision): void
  /** The field of the name was left. */
  leaveName(): void
  /** A new name that has no decisions, while those of another are on the screen: are they the same person's? */
  newcomer: string | null
  answerNewcomer(isSamePerson: boolean): void
}

/**
 * The decisions on a queue, kept under the reviewer's name. A name counts once it stands, since what it passes while it is
 * typed may be somebody else's.
 */
export function useReview(path: string, name: string): Review {
  const unnamed = useUnnamed(path)
  const [sitting, setSitting] = useState(() => nobodys(path))
  const [isStored, setStored] = useState(true)
  const [newcomer, setNewcomer] = useState<string | null>(null)
  if (sitting.path !== path) setSitting(nobodys(path))
  const brought = useMemo(() => join(sitting.brought, unnamed), [sitting, unnamed])
  const decisions = useMemo(() => join(sitting.own, brought), [sitting, brought])
  const typed = name.trim()

  const sit = (next: Sitting) => {
    const isOther = !sameReviewer(next.reviewer, sitting.reviewer)
    if (isOther && sitting.brought.size > 0) gravarRascunho(path, sitting.reviewer, sitting.own)
    setStored(gravarRascunho(path, next.reviewer, join(next.own, next.brought)))
    setUnnamed(path, NONE)
    setSitting(next)
  }
  const standName = (isLeft: boolean) => {
    if (!typed || newcomer) return
    const settled = (next: Sitting) =>
      isLeft ? { ...next, own: join(next.own, next.brought), brought: NONE } : next
    if (sameReviewer(typed, sitting.reviewer)) {
      if (brought.size > 0) sit(settled({ ...sitting, brought }))
      return
    }
    const own = lerRascunho(path, typed)
    if (own.size === 0 && sitting.own.size > 0) return setNewcomer(typed)
    const restored = own.size > 0
    const start = sitting.start + (restored ? 1 : 0)
    sit(settled({ path, reviewer: typed, own, brought, restored, start }))
  }

  const afterTyping = useEffectEvent(() => standName(false))
  // biome-ignore lint/correctness/useExhaustiveDependencies: each letter begins the wait anew
  useEffect(() => {
    const timer = setTimeout(afterTyping, STANDS_MS)
    return () => clearTimeout(timer)
  }, [name])
  const onOtherQueue = useEffectEvent(() => standName(true))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the name stands already when the queue changes
  useEffect(() => onOtherQueue(), [path])

  return {
    ...sitting,
    decisions,
    isStored,
    decide(code, decision) {
      if (typed) sit({ ...sitting, own: new Map(decisions).set(code, decision), brought: NONE })
      else setUnnamed(path, new Map(unnamed).set(code, decision))
    },
    leaveName: () => standName(true),
    newcomer,
    answerNewcomer(isSamePerson) {
      setNewcomer(null)
      if (!newcomer) return
      const own = join(isSamePerson ? sitting.own : NONE, brought)
      const start = sitting.start + (isSamePerson ? 0 : 1)
      sit({ path, reviewer: newcomer, own, brought: NONE, restored: false, start })
    },
  }
}

function nobodys(path: string): Sitting {
  return { path, reviewer: '', own: NONE, brought: NONE, restored: false, start: 0 }
}
