/**
 * The chosen streamlines as a file in MRtrix's format, in the order given. Points that lie nowhere are left out: the
 * format marks the end of a streamline, and of the file, by just such numbers.
 */
export function montarTck(
  posicoes: Float32Array,
  offsets: Uint32Array,
  escolhidos: Uint32Array,
  extras: readonly (readonly [key: string, value: string])[] = [],
): Uint8Array {
  let points = 0
  for (const line of escolhidos) points += Math.max(0, offsets[line + 1]! - offsets[line]!)
  const triplets = new Float32Array(3 * (points + escolhidos.length + 1))
  let next = 0
  for (const line of escolhidos) {
    for (let i = 3 * offsets[line]!; i < 3 * offsets[line + 1]!; i += 3) {
      const x = posicoes[i]!
      const y = posicoes[i + 1]!
      const z = posicoes[i + 2]!
      if (!Number.isFinite(x + y + z)) continue
      triplets[next++] = x
      triplets[next++] = y
      triplets[next++] = z
    }
    triplets.fill(Number.NaN, next, next + 3)
    next += 3
  }
  triplets.fill(Infinity, next, next + 3)
  next += 3

  const head = header(escolhidos.length, extras)
  const file = new Uint8Array(head.length + 4 * next)
  file.set(head)
  // Every machine that browsers run on keeps numbers the little-endian way.
  file.set(new Uint8Array(triplets.buffer, 0, 4 * next), head.length)
  return file
}

function header(count: number, extras: readonly (readonly [string, string])[]): Uint8Array {
  const told = extras
    .map(([key, value]) => [key, value.replace(/[\r\n:]+/g, ' ').trim()] as const)
    .filter(([, value]) => value)
    .map(([key, value]) => `${key}: ${value}\n`)
    .join('')
  const before = `mrtrix tracks\ndatatype: Float32LE\ncount: ${count}\n${told}file: . `
  const encoder = new TextEncoder()
  // The header names its own length, whose digits count too.
  let length = 0
  for (;;) {
    const head = encoder.encode(`${before}${length}\nEND\n`)
    if (head.length === length) return head
    length = head.length
  }
}
