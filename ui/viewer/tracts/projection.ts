import type { Letters } from '../kit'

const LETRAS_RAS = ['RL', 'AP', 'SI'] as const
/** About 26° from an axis of the body, a side has no name any more. */
const DOMINANCIA_MINIMA = 0.9

/** Which side of the body a direction points to. */
export function letraDoEixo(direction: ArrayLike<number>): string | null {
  const parts = [direction[0]!, direction[1]!, direction[2]!]
  const length = Math.hypot(...parts)
  if (!(length > 1e-9)) return null
  const sizes = parts.map(Math.abs)
  const axis = sizes.indexOf(Math.max(...sizes))
  if (sizes[axis]! / length < DOMINANCIA_MINIMA) return null
  return LETRAS_RAS[axis]![parts[axis]! >= 0 ? 0 : 1]!
}

/** Null when the picture is turned too far to name its sides: never two of four. */
export function letrasDeOrientacao(mvp: Float32Array): Letters | null {
  const right = letraDoEixo(mvp.subarray(0, 3))
  const top = letraDoEixo(mvp.subarray(4, 7))
  if (!right || !top) return null
  return { top, right, bottom: opposite(top), left: opposite(right) }
}

function opposite(letter: string): string {
  const pair = LETRAS_RAS.find((letters) => letters.includes(letter))!
  return pair[0] === letter ? pair[1]! : pair[0]!
}
