/*
 * Computes a closed triangle mesh ring by ring and writes it as raw numbers beside a JSON
 * manifest. The arrays are also returned, so that tests can place things on the very vertices.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Writes a ball of 80 mm as analyses write meshes: `rings` of `round` vertices each, into a new folder. */
export function writeBall(folder: string, round: number, rings: number) {
  mkdirSync(folder)
  const vertices = new Float32Array(3 * round * rings)
  for (let i = 0; i < round * rings; i++) {
    const around = (2 * Math.PI * (i % round)) / round
    // Runs from 0 to π, so the first and the last ring each shrink to a pole.
    const down = (Math.PI * Math.floor(i / round)) / (rings - 1)
    const out = 80 * Math.sin(down)
    vertices.set([out * Math.cos(around), out * Math.sin(around), 80 * Math.cos(down)], 3 * i)
  }
  const faces = new Uint32Array(6 * round * (rings - 1))
  for (let i = 0; i < round * (rings - 1); i++) {
    // Closes the ring: with 64 around, vertex 63 is followed by 0, and 127 by 64.
    const next = i - (i % round) + ((i + 1) % round)
    faces.set([i, i + round, next, next, i + round, next + round], 6 * i)
  }
  writeFileSync(join(folder, 'vertices.f32'), Buffer.from(vertices.buffer))
  writeFileSync(join(folder, 'faces.u32'), Buffer.from(faces.buffer))
  const manifest = {
    format: 'desconhecido',
    vertexCount: round * rings,
    faceCount: faces.length / 3,
    hemisphere: 'ambos',
    structure: '',
    overlays: [],
    files: { vertices: 'vertices.f32', faces: 'faces.u32' },
  }
  writeFileSync(join(folder, 'malha.json'), JSON.stringify(manifest))
  return { vertices, faces }
}
