import { api, createKeeper, type Keeper, unwrap, useStore } from '../shell'
import type { FormValues } from './params'

// What was typed into a card and not saved waits here while another card is looked at. Code also outlives the
// window; changed parameters don't, because nothing on the screen would tell last week's values from defaults.

const WAIT_MS = 1000

/** By person and card, like the other tables. */
const codes = new Map<string, string>()
const keepers = new Map<string, Keeper>()
const changedValues = new Map<string, FormValues>()
/** What the form brought back from an earlier run. */
const filledValues = new Map<string, FormValues>()
/** The people whose drafts have been read. */
const read = new Map<string, Promise<void>>()

/** To be awaited before a card shows its code. */
export async function loadDrafts() {
  const person = keyOf('')
  const reading = read.get(person) ?? readDrafts()
  read.set(person, reading)
  await reading.catch(() => read.delete(person))
}

async function readDrafts() {
  const drafts = unwrap(await api.drafts.list(['code']))
  // Of several drafts of one card the newest stays.
  for (const { id, of } of drafts.reverse()) {
    const { text } = unwrap(await api.drafts.read(id))
    codes.set(keyOf(of), text)
    keeperOf(of).adopt(id)
  }
}

export function unsavedCode(cardId: string): string | null {
  return codes.get(keyOf(cardId)) ?? null
}

export function keepCode(cardId: string, code: string) {
  if (unsavedCode(cardId) === code) return
  codes.set(keyOf(cardId), code)
  keeperOf(cardId).change()
}

export function forgetCode(cardId: string) {
  codes.delete(keyOf(cardId))
  keeperOf(cardId).settle()
}

function keeperOf(cardId: string): Keeper {
  const key = keyOf(cardId)
  const known = keepers.get(key)
  if (known) return known
  const keeper = createKeeper({
    kind: 'code',
    of: cardId,
    waitMs: WAIT_MS,
    async read() {
      const text = codes.get(key)
      return text === undefined ? null : { text, bytes: new Uint8Array() }
    },
  })
  keepers.set(key, keeper)
  return keeper
}

/** The values that were changed by hand, by parameter. */
export function changesOf(cardId: string): FormValues {
  return changedValues.get(keyOf(cardId)) ?? {}
}

export function keepValues(cardId: string, changed: FormValues) {
  changedValues.set(keyOf(cardId), changed)
}

export function filledOf(cardId: string): FormValues {
  return filledValues.get(keyOf(cardId)) ?? {}
}

export function keepFilled(cardId: string, filled: FormValues) {
  filledValues.set(keyOf(cardId), filled)
}

export function forgetValues(cardId: string) {
  changedValues.delete(keyOf(cardId))
  filledValues.delete(keyOf(cardId))
}

/** People who share a machine don't get each other's drafts. */
function keyOf(cardId: string): string {
  const { auth } = useStore.getState()
  return `${auth.state === 'signed-in' ? auth.session.user.id : ''}.${cardId}`
}
