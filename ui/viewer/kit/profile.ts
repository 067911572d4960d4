/** A sample of the volume along a line. */
export interface ProfilePoint {
  /** From the line's start. */
  mm: number
  /** Not a number outside the volume. */
  valor: number
  x: number
  y: number
  z: number
}

/** Whether a coordinate lies between the first and the last voxel of its axis. */
export function dentro(at: number, count: number): boolean {
  return at >= 0 && at <= count - 1
}

/** How far along the line its values cross a level, between two samples. */
export function cruzamento(from: ProfilePoint, to: ProfilePoint, level: number): number {
  const rise = to.valor - from.valor
  if (rise === 0 || !Number.isFinite(rise)) return from.mm
  return from.mm + ((to.mm - from.mm) * (level - from.valor)) / rise
}

/** Four decimals, and more where these would leave nothing of the way between two samples. */
function decimalsOf(points: ProfilePoint[]): number {
  const step = (points.at(-1)?.mm ?? 0) / Math.max(1, points.length - 1)
  return step > 0 ? Math.min(12, Math.max(4, 2 - Math.floor(Math.log10(step)))) : 4
}

export function perfilParaCsv(points: ProfilePoint[]): string {
  const decimals = decimalsOf(points)
  const lines = points.map(({ mm, valor, x, y, z }) => {
    const place = [x, y, z].map((at) => at.toFixed(3))
    return [mm.toFixed(decimals), Number.isFinite(valor) ? valor : '', ...place].join(',')
  })
  return ['mm,valor,x,y,z', ...lines, ''].join('\n')
}
