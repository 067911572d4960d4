/*
 * The right-handed cross product: swapping `a` and `b` negates it.
 */
import type { Triple } from '../../../shared/imaging'

export function cross(a: Triple, b: Triple): Triple {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
}
