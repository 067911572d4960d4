// Real spherical harmonics of even order, as diffusion programs store the orientations of fibres: for l = 0, 2, 4…
// and within each m = −l … l.

const MAX_ORDER = 16

export function nCoeficientes(lmax: number): number {
  return ((lmax + 1) * (lmax + 2)) / 2
}

/** Null for a count that belongs to no even order up to 16. */
export function lmaxDeCoeficientes(count: number): number | null {
  for (let lmax = 0; lmax <= MAX_ORDER; lmax += 2) if (nCoeficientes(lmax) === count) return lmax
  return null
}

/**
 * A row for each direction and in it a value for each harmonic. Under the name of "descoteaux07" DIPY writes cosines at
 * negative m and sines at positive ones; MRtrix writes them the other way round.
 */
export function baseHarmonicos(directions: Float32Array, lmax: number, isMrtrix = false): Float32Array {
  const side = isMrtrix ? -1 : 1
  const count = nCoeficientes(lmax)
  const basis = new Float32Array((directions.length / 3) * count)
  for (let direction = 0; 3 * direction < directions.length; direction++) {
    const [x, y, z] = directions.subarray(3 * direction) as unknown as [number, number, number]
    const around = Math.atan2(y, x)
    const across = Math.sqrt(Math.max(0, 1 - z * z))
    /** Associated Legendre functions, from one m to the next and within it upwards in l. */
    let first = 1
    for (let m = 0; m <= lmax; m++) {
      if (m > 0) first *= -(2 * m - 1) * across
      let before = 0
      let legendre = first
      for (let l = m; l <= lmax; l++) {
        if (l > m) {
          const next = ((2 * l - 1) * z * legendre - (l + m - 1) * before) / (l - m)
          before = legendre
          legendre = next
        }
        if (l % 2) continue
        const middle = direction * count + (l * l + l) / 2
        const value = normalizacao(l, m) * legendre
        if (m === 0) basis[middle] = value
        else {
          basis[middle - side * m] = Math.SQRT2 * value * Math.cos(m * around)
          basis[middle + side * m] = Math.SQRT2 * value * Math.sin(m * around)
        }
      }
    }
  }
  return basis
}

function normalizacao(l: number, m: number): number {
  let factorials = 1
  for (let k = l - m + 1; k <= l + m; k++) factorials /= k
  return Math.sqrt(((2 * l + 1) / (4 * Math.PI)) * factorials)
}

/** The amplitude along each direction of the basis. */
export function avaliarAmplitude(basis: Float32Array, coefficients: Float32Array, out: Float32Array) {
  const count = coefficients.length
  for (let direction = 0; direction < out.length; direction++) {
    let sum = 0
    for (let c = 0, at = direction * count; c < count; c++, at++) sum += basis[at]! * coefficients[c]!
    out[direction] = sum
  }
}
