import words from '../r-library/lib/data/missing-words.txt?raw'

/** What tables hold where a value is missing, in small letters. The last one is the empty cell. */
export const MISSING = [...words.trim().split(/\r?\n/), '']

const LONGEST = Math.max(...MISSING.map((word) => word.length))

/** Most cells are too long. */
export const isMissing = (text: string) => text.length <= LONGEST && MISSING.includes(text.toLowerCase())
