import { useStore } from '../shell'
import type { ValoresDeForm } from './params'

// What was typed into a card and not saved waits here while another card is looked at. Code also outlives the
// window; changed parameters don't, because nothing on the screen would tell last week's values from defaults.

const memory = new Map<string, string>()
const changedValues = new Map<string, ValoresDeForm>()

export function codigoNaoSalvo(cardId: string): string | null {
  const key = keyOf(cardId)
  try {
    return memory.get(key) ?? localStorage.getItem(key)
  } catch {
    return null
  }
}

export function guardarCodigo(cardId: string, code: string) {
  const key = keyOf(cardId)
  memory.set(key, code)
  try {
    localStorage.setItem(key, code)
  } catch {
    // Full or forbidden: the draft lasts as long as the window.
  }
}

export function esquecerCodigo(cardId: string) {
  const key = keyOf(cardId)
  memory.delete(key)
  try {
    localStorage.removeItem(key)
  } catch {}
}

/** The values that were changed by hand, by parameter. */
export function valoresMudados(cardId: string): ValoresDeForm {
  return changedValues.get(keyOf(cardId)) ?? {}
}

export function guardarValores(cardId: string, changed: ValoresDeForm) {
  changedValues.set(keyOf(cardId), changed)
}

export function esquecerValores(cardId: string) {
  changedValues.delete(keyOf(cardId))
}

/** People who share a machine don't get each other's drafts. */
function keyOf(cardId: string): string {
  const { auth } = useStore.getState()
  return `lumacrest.laboratorio.codigo.${auth.state === 'signed-in' ? auth.session.user.id : ''}.${cardId}`
}
