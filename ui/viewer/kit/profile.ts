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

export function perfilParaCsv(points: ProfilePoint[]): string {
  const lines = points.map(({ mm, valor, x, y, z }) => {
    const place = [x, y, z].map((at) => at.toFixed(3))
    return [mm.toFixed(4), Number.isFinite(valor) ? valor : '', ...place].join(',')
  })
  return ['mm,valor,x,y,z', ...lines, ''].join('\n')
}
