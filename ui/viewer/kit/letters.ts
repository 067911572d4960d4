import type { Triple } from '../../../shared/imaging'
import type { Translate } from '../../shell'

/** The side of the body that a direction points to most. */
export function letraDoEixo([x, y, z]: Readonly<Triple>, t: Translate): string {
  const most = Math.max(Math.abs(x), Math.abs(y), Math.abs(z))
  if (Math.abs(x) === most) return t(x >= 0 ? 'volume3d.eixo.r' : 'volume3d.eixo.l')
  if (Math.abs(y) === most) return t(y >= 0 ? 'volume3d.eixo.a' : 'volume3d.eixo.p')
  return t(z >= 0 ? 'volume3d.eixo.s' : 'volume3d.eixo.i')
}

/** The sides of the body at the picture's right, left, top and bottom. */
export function lettersAround(camera: Float32Array, t: Translate): string[] {
  return [0, 3].flatMap((from) =>
    [1, -1].map((sign) =>
      letraDoEixo([sign * camera[from]!, sign * camera[from + 1]!, sign * camera[from + 2]!], t),
    ),
  )
}
