import type { SettingsTab } from '../shell'

/** The tabs in their order; the palette and other screens open one by its id. */
export const TABS = [
  { id: 'conta', icon: '👤' },
  { id: 'r', icon: '⚙️' },
  { id: 'python', icon: '🐍' },
  { id: 'pacotes', icon: '📦' },
  { id: 'cache', icon: '🗃️' },
  { id: 'pastas', icon: '🗂️' },
  { id: 'rigor', icon: '🧊' },
  { id: 'aparencia', icon: '🎨' },
  { id: 'sobre', icon: 'ℹ️' },
] as const satisfies { id: SettingsTab; icon: string }[]

/** Where the menu's commands and other screens lead when they name no tab. */
const TAB_OF_ACTION = new Map<string | undefined, SettingsTab>([
  ['verificar-r', 'r'],
  ['pacotes-r', 'pacotes'],
  ['revisor', 'rigor'],
  ['congelados', 'rigor'],
])

export function normalizeTab(aba: string | undefined, acao: string | undefined): SettingsTab {
  return TABS.find(({ id }) => id === aba)?.id ?? TAB_OF_ACTION.get(acao) ?? 'conta'
}
