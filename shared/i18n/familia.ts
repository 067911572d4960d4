/** One text in Portuguese, English and Spanish. */
export type Texto = readonly [pt: string, en: string, es: string]

/** A family of texts by their complete keys. Keeps the keys' names, so that the compiler knows them. */
export function textos<K extends string>(family: Record<K, Texto>): Record<K, Texto> {
  return family
}
