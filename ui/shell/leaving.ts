import { create } from 'zustand'

/**
 * The ways in which work on the screen can end. "convert" and "reread": a file is converted or read again, and what was
 * done on it goes.
 */
export type Ending = 'close' | 'convert' | 'reread' | 'reload' | 'sign-out' | 'quit'

/** Something that an ending would cost. */
export interface Stake {
  /** What the question says of it, in the screen's language: "A máscara de t1.nii.gz não foi salva." */
  sentence: () => string
  /** A run goes on when the page is reloaded, and ends when the application does. */
  endings: readonly Ending[]
  /** The person ends it all the same: the last moment to keep something of it, or to forget it. Never fails. */
  leave?: (ending: Ending) => Promise<void>
}

export const EVERY_ENDING: readonly Ending[] = ['close', 'convert', 'reread', 'reload', 'sign-out', 'quit']

interface Question {
  ending: Ending
  sentences: string[]
  answer(leave: boolean): void
}

const stakes = new Map<string, Stake>()

/** The question on the screen; the root view draws it, above every screen and the sign-in. */
export const useLeaveQuestion = create<{ question: Question | null }>()(() => ({ question: null }))

/** Says what the owner has at stake from now on; null when it has nothing left to lose. */
export function setStake(owner: string, stake: Stake | null): void {
  if (stake) stakes.set(owner, stake)
  else stakes.delete(owner)
}

/** What an ending would cost: everybody, or only the given owners. */
export function atStake(ending: Ending, owners?: readonly string[]): string[] {
  return stakesOf(ending, owners).map(({ sentence }) => sentence())
}

function stakesOf(ending: Ending, owners?: readonly string[]): Stake[] {
  return Array.from(stakes)
    .filter(([owner, { endings }]) => endings.includes(ending) && (!owners || owners.includes(owner)))
    .map(([, stake]) => stake)
}

/**
 * Asks the person when something would be lost, and answers whether to go on. Whoever is about to close, reload,
 * sign out or quit calls it first and does nothing when it answers false.
 */
export async function mayLeave(ending: Ending, owners?: readonly string[]): Promise<boolean> {
  const sentences = atStake(ending, owners)
  if (sentences.length === 0) return true
  // Whoever asks again has not seen the first question answered: that one is over.
  useLeaveQuestion.getState().question?.answer(false)
  const leaves = await new Promise<boolean>((resolve) => {
    const answer = (leave: boolean) => {
      useLeaveQuestion.setState({ question: null })
      resolve(leave)
    }
    useLeaveQuestion.setState({ question: { ending, sentences, answer } })
  })
  if (leaves) await Promise.all(stakesOf(ending, owners).map((stake) => stake.leave?.(ending)))
  return leaves
}
