import type { Triple } from '../../../shared/imaging'
import type { AxisMap } from './types'

const DIRECTIONS: Record<string, { eixo: 0 | 1 | 2; sinal: 1 | -1 }> = {
  R: { eixo: 0, sinal: 1 },
  L: { eixo: 0, sinal: -1 },
  A: { eixo: 1, sinal: 1 },
  P: { eixo: 1, sinal: -1 },
  S: { eixo: 2, sinal: 1 },
  I: { eixo: 2, sinal: -1 },
}

/** From a header's three letters. */
export function mapearEixos(orientacao: readonly string[]): AxisMap {
  const fonte: Triple = [-1, -1, -1]
  const sinal: Triple = [1, 1, 1]
  for (let axis = 0; axis < 3; axis++) {
    const direction = direcaoDaLetra(orientacao[axis] ?? '')
    if (!direction || fonte[direction.eixo] !== -1) {
      return { fonte: [0, 1, 2], sinal: [1, 1, 1], presumida: true }
    }
    fonte[direction.eixo] = axis
    sinal[direction.eixo] = direction.sinal
  }
  return { fonte, sinal, presumida: false }
}

export function direcaoDaLetra(letra: string) {
  return DIRECTIONS[letra.trim().toUpperCase()]
}
