import type { Triple } from '../../../shared/imaging'
import type { ViewportState } from '../kit'
import type { Camera } from './camera'

type Lying = Pick<ViewportState, 'zoom' | 'panX' | 'panY' | 'rotation' | 'flipH' | 'flipV'>

/**
 * From millimetres to clip coordinates, row by row. Sizes are layout pixels, and so is the zoom for a millimetre. What
 * lies as far as `depth` before or behind the centre is still drawn.
 */
export function calcularMvp(
  rotacao: Camera,
  centro: Triple,
  depth: number,
  viewport: Lying,
  largura: number,
  altura: number,
): Float32Array {
  const { zoom, panX, panY } = viewport
  const kx = 2 / Math.max(largura, 1)
  const ky = 2 / Math.max(altura, 1)
  const kz = 1 / Math.max(depth, 1e-6)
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
