/** Writes what changed. Answers a sentence for each thing that somebody must mend. */
export function generate(): string[]
