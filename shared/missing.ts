import words from '../r-library/lib/data/missing-words.txt?raw'

/** What tables hold where a value is missing, in small letters. The last one is the empty cell. */
export const MISSING = words.split('\n')

/** Most cells are too long. */
export const isMissing = (text: string) => text.length <= 4 && MISSING.includes(text.toLowerCase())
