import { byPosition, novoPonto } from './transfer'
import type { TransferPoint } from './types'

// What people do to a curve by hand. Its points may pass one another, so each step gives the whole list anew.

/** The new point comes last, in the colour of the nearest one before it, or else of the first. */
export function withPoint(
  pontos: readonly TransferPoint[],
  posicao: number,
  opacidade: number,
): TransferPoint[] {
  const sorted = [...pontos].sort(byPosition)
  const beside = sorted.findLast((point) => point.posicao <= posicao) ?? sorted[0]
  return [...pontos, novoPonto(posicao, opacidade, beside?.cor ?? '#ffffff')]
}

export function withChange(
  pontos: readonly TransferPoint[],
  id: number,
  change: Partial<Omit<TransferPoint, 'id'>>,
): TransferPoint[] {
  return pontos.map((point) => (point.id === id ? { ...point, ...change } : point))
}

/** Two points always stay. */
export function withoutPoint(pontos: readonly TransferPoint[], id: number): TransferPoint[] {
  return pontos.length > 2 ? pontos.filter((point) => point.id !== id) : [...pontos]
}
