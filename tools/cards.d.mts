import type { ScriptHeader } from '../main/scripts/header'
import type { ParamType, ScriptParam } from '../shared/scripts'

/** An analysis card as its text file describes it; three texts are Portuguese, English and Spanish. */
export interface Card {
  id: string
  title: [string, string, string]
  params: { name: string; type: ParamType; default?: unknown }[]
  samples: { files: string[]; params: Record<string, string>; slow: boolean }[]
}

export function readCards(library: string): Card[]
export function parseCard(id: string, text: string): Card
export function catalogEntry(card: Card): { params: ScriptParam[] }
export function headerOf(card: Card): string
export function differences(card: Card, header: ScriptHeader): string[]
export function textsOf(card: Card): Record<string, [string, string, string]>
