import type { Triple } from '../../../shared/imaging'
import type { Camera } from '../gpu'
import type { Letters, ViewportState } from '../kit'

/** Clip depths leave this much room around the streamlines. */
const ESCALA_PROFUNDIDADE = 2.2

type Lying = Pick<ViewportState, 'zoom' | 'panX' | 'panY' | 'rotation' | 'flipH' | 'flipV'>

/** From millimetres to clip coordinates, row by row. Sizes are layout pixels, and so is the zoom for a millimetre. */
export function calcularMvp(
  rotacao: Camera,
  centro: Triple,
  raio: number,
  viewport: Lying,
  largura: number,
  altura: number,
): Float32Array {
  const { zoom, panX, panY } = viewport
  const kx = 2 / Math.max(largura, 1)
  const ky = 2 / Math.max(altura, 1)
  const kz = 1 / Math.max(ESCALA_PROFUNDIDADE * raio, 1e-6)
  const [right, down] = onScreen(viewport)
  const mvp = new Float32Array(16)
  const rows = [
    { across: right.map((part) => part * kx * zoom), back: 0, shift: kx * panX },
    { across: down.map((part) => part * ky * zoom), back: 0, shift: -ky * panY },
    { across: [0, 0], back: -kz, shift: 0 },
  ]
  for (const [i, { across, back, shift }] of rows.entries()) {
    let offset = shift
    for (let axis = 0; axis < 3; axis++) {
      const part = across[0]! * rotacao[axis]! + across[1]! * rotacao[3 + axis]! + back * rotacao[6 + axis]!
      mvp[4 * i + axis] = part
      offset -= part * centro[axis]!
    }
    mvp[4 * i + 3] = offset
  }
  mvp[15] = 1
  return mvp
}

/** Turns directions as the picture is turned, with z towards the viewer. Row by row. */
export function calcularMatrizNormal(rotacao: Camera, viewport: Lying): Float32Array {
  const [right, down] = onScreen(viewport)
  const turned = new Float32Array(9)
  for (let axis = 0; axis < 3; axis++) {
    turned[axis] = right[0] * rotacao[axis]! + right[1] * rotacao[3 + axis]!
    turned[3 + axis] = down[0] * rotacao[axis]! + down[1] * rotacao[3 + axis]!
    turned[6 + axis] = rotacao[6 + axis]!
  }
  return turned
}

/** How much of the camera's right and top goes to the right and to the top of a picture that is turned and mirrored. */
function onScreen({ rotation, flipH, flipV }: Lying): readonly [[number, number], [number, number]] {
  const turn = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const [h, v] = [flipH ? -1 : 1, flipV ? -1 : 1]
  return [
    [h * cos, v * sin],
    [-h * sin, v * cos],
  ]
}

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
