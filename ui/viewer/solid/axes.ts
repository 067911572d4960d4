import type { Triple } from '../../../shared/imaging'
import type { Traduzir } from '../../shell'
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

/** The side of the body that a direction points to most. */
export function letraDoEixo([x, y, z]: Readonly<Triple>, t: Traduzir): string {
  const most = Math.max(Math.abs(x), Math.abs(y), Math.abs(z))
  if (Math.abs(x) === most) return t(x >= 0 ? 'volume3d.eixo.r' : 'volume3d.eixo.l')
  if (Math.abs(y) === most) return t(y >= 0 ? 'volume3d.eixo.a' : 'volume3d.eixo.p')
  return t(z >= 0 ? 'volume3d.eixo.s' : 'volume3d.eixo.i')
}
