/** Texts are in Portuguese, English and Spanish. */
export interface Family {
  file: string
  texts: Record<string, string[]>
}

export function problemsOf(families: Family[]): string[]
export function cataloguesOf(families: Family[]): Record<string, string>[]
