/** Ends a reading with the sentence that the user reads, and a code for the program. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    sentence: string,
  ) {
    super(sentence)
  }
}

/** What went wrong, for a sentence or the log. */
export function detailOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

export function formatSize(bytes: number): string {
  const mebibytes = bytes / 1_048_576
  return mebibytes < 1024 ? `${mebibytes.toFixed(1)} MB` : `${(mebibytes / 1024).toFixed(2)} GB`
}
