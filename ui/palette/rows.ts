import { ROUTES } from '../../shared/constants'
import type { ItemDaPaleta } from '../../shared/palette'

export interface Destination {
  rota: string
  params?: Record<string, string>
}

/** The same digits as the menu's. */
const ATALHO_DA_ROTA: Record<string, string> = {
  [ROUTES.dashboard]: '1',
  [ROUTES.explore]: '2',
  [ROUTES.workspace]: '3',
  [ROUTES.viewer]: '4',
  [ROUTES.lab]: '5',
  [ROUTES.library]: '6',
  [ROUTES.results]: '7',
  [ROUTES.history]: '8',
  [ROUTES.settings]: '9',
}

/** Where a card or a model is described, rather than used. */
export function fichaDe(item: ItemDaPaleta): Destination | null {
  const identity = item.id.split(/:(.*)/s)[1]
  if (!identity) return null
  if (item.kind === 'modelo') return { rota: ROUTES.models, params: { modelo: identity, ficha: '1' } }
  if (item.kind === 'card') return { rota: ROUTES.library, params: { script: identity } }
  return null
}

export function atalhoDe(item: ItemDaPaleta): string | null {
  return isScreen(item) ? (ATALHO_DA_ROTA[item.rota] ?? null) : null
}

/** The name of the screen that an item opens, unless it is that screen. */
export function caminhoDe(item: ItemDaPaleta, index: ItemDaPaleta[]): string | null {
  if (!item.rota || isScreen(item)) return null
  return index.find((other) => isScreen(other) && other.rota === item.rota)?.titulo ?? null
}

export function idDaLinha(item: ItemDaPaleta): string {
  return `paleta-linha-${item.id.replaceAll(/[^\w-]/g, '_')}`
}

function isScreen({ kind, params }: ItemDaPaleta): boolean {
  return kind === 'tela' && Object.keys(params ?? {}).length === 0
}
