/** Three unit vectors in the body: to the screen's right, to its top, and towards the viewer. */
export type Camera = Float32Array

type Vector = readonly [number, number, number]

export const VISTAS = ['esquerda', 'direita', 'anterior', 'posterior', 'superior', 'inferior'] as const
export type StandardView = (typeof VISTAS)[number]

export const MATRIZ_VISTA: Record<StandardView, () => Camera> = {
  esquerda: () => camDe([0, -1, 0], [0, 0, 1], [-1, 0, 0]),
  direita: () => camDe([0, 1, 0], [0, 0, 1], [1, 0, 0]),
  anterior: () => camDe([-1, 0, 0], [0, 0, 1], [0, 1, 0]),
  posterior: () => camDe([1, 0, 0], [0, 0, 1], [0, -1, 0]),
  superior: () => camDe([1, 0, 0], [0, 1, 0], [0, 0, 1]),
  inferior: () => camDe([-1, 0, 0], [0, 1, 0], [0, 0, -1]),
}

export function camDe(x: Vector, y: Vector, z: Vector): Camera {
  return Float32Array.of(...x, ...y, ...z)
}

/** Turned about one of its own vectors, so that a turn always feels the same on the screen. */
export function camGirar(camera: Camera, eixo: 0 | 1 | 2, ang: number): Camera {
  const [from, to] = (
    [
      [1, 2],
      [2, 0],
      [0, 1],
    ] as const
  )[eixo]
  const [cos, sin] = [Math.cos(ang), Math.sin(ang)]
  const turned = camera.slice()
  for (let i = 0; i < 3; i++) {
    const [a, b] = [camera[3 * from + i]!, camera[3 * to + i]!]
    turned[3 * from + i] = cos * a + sin * b
    turned[3 * to + i] = -sin * a + cos * b
  }
  return turned
}

/** Radians for each pixel that the pointer is dragged. */
const SENSIBILIDADE_ORBITA = 0.008

/** Turned by a movement of the pointer, about the screen's own axes. */
export function orbitar(camera: Camera, dx: number, dy: number): Camera {
  const across = camGirar(camera, 1, -dx * SENSIBILIDADE_ORBITA)
  return camOrtonormalizar(camGirar(across, 0, -dy * SENSIBILIDADE_ORBITA))
}

/** The same about the line of sight. */
export function rolar(camera: Camera, dx: number): Camera {
  return camOrtonormalizar(camGirar(camera, 2, -dx * SENSIBILIDADE_ORBITA))
}

/** Many small turns would skew it. */
export function camOrtonormalizar(camera: Camera): Camera {
  const x = unit([camera[0]!, camera[1]!, camera[2]!])
  const y: Vector = [camera[3]!, camera[4]!, camera[5]!]
  const along = x[0] * y[0] + x[1] * y[1] + x[2] * y[2]
  const up = unit([y[0] - along * x[0], y[1] - along * x[1], y[2] - along * x[2]])
  return camDe(x, up, [x[1] * up[2] - x[2] * up[1], x[2] * up[0] - x[0] * up[2], x[0] * up[1] - x[1] * up[0]])
}

function unit([x, y, z]: Vector): Vector {
  const length = Math.hypot(x, y, z) || 1
  return [x / length, y / length, z / length]
}
