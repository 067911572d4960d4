import type { ItemDaPaleta } from '../../shared/palette'

const CHAVE_RECENTES = 'lumacrest.paleta.recentes'
const MAX_RECENTES = 8

/** Ids of the items chosen lately, the last one first. */
export function lerRecentes(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(CHAVE_RECENTES) ?? '[]')
    if (!Array.isArray(stored)) return []
    return stored.filter((id) => typeof id === 'string').slice(0, MAX_RECENTES)
  } catch {
    return []
  }
}

export function registrarUso(id: string): string[] {
  const ids = [id, ...lerRecentes().filter((other) => other !== id)].slice(0, MAX_RECENTES)
  try {
    localStorage.setItem(CHAVE_RECENTES, JSON.stringify(ids))
  } catch {
    // Full or forbidden: they last until the window closes.
  }
  return ids
}

export function recentesDe(index: ItemDaPaleta[], ids: string[]): ItemDaPaleta[] {
  return ids.flatMap((id) => index.find((item) => item.id === id) ?? [])
}
