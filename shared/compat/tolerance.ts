/** Far below every tolerance, and above what is lost when decimals are subtracted: 1.01 − 1 is more than 0.01. */
const ROUNDING = 1e-9

/** A difference as large as the tolerance is within it; one that is no number is not. */
export function isWithin(difference: number, tolerance: number): boolean {
  return difference <= tolerance + ROUNDING
}
