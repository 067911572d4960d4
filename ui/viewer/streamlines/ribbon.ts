import type { StreamlineBuffers } from './buffers'

/** Two vertices for each point, which the drawing pushes apart to either side of the line. */
export interface RibbonBuffers {
  posicoes: Float32Array
  /** The tangent and the side, 1 or −1, as normalised bytes. */
  tangenteLado: Int8Array
  /** Red, green, blue, opaque. */
  cores: Uint8Array
  escalares?: Float32Array
  nVertices: number
}

export function expandirFita(lines: StreamlineBuffers): RibbonBuffers {
  const { nPontos } = lines
  const posicoes = new Float32Array(6 * nPontos)
  const tangenteLado = new Int8Array(8 * nPontos)
  const cores = new Uint8Array(8 * nPontos).fill(255)
  for (let i = 0; i < nPontos; i++) {
    for (let axis = 0; axis < 3; axis++) {
      const from = 3 * i + axis
      posicoes[6 * i + axis] = posicoes[6 * i + 3 + axis] = lines.posicoes[from]!
      const part = Math.floor(127 * lines.tangentes[from]! + 0.5)
      tangenteLado[8 * i + axis] = tangenteLado[8 * i + 4 + axis] = Math.max(-127, Math.min(127, part))
      cores[8 * i + axis] = cores[8 * i + 4 + axis] = lines.cores[from]!
    }
    tangenteLado[8 * i + 3] = 127
    tangenteLado[8 * i + 7] = -127
  }
  const escalares = lines.escalares && twice(lines.escalares)
  return { posicoes, tangenteLado, cores, ...(escalares && { escalares }), nVertices: 2 * nPontos }
}

function twice(values: Float32Array): Float32Array {
  const out = new Float32Array(2 * values.length)
  for (let i = 0; i < values.length; i++) out[2 * i] = out[2 * i + 1] = values[i]!
  return out
}
