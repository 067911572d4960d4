import { wordsFor } from './name-words'

/** What archives and scanners write where an identifier should be, without accents and punctuation. */
const PLACEHOLDERS = wordsFor('placeholder')

/** Letters and digits only, in lower case and without accents: what is left of a name wherever people type it. */
export function comparavel(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
}

/** Whether an identifier stands for everybody, and so names nobody. */
export function isPlaceholder(identifier: string): boolean {
  const text = comparavel(identifier)
  return PLACEHOLDERS.has(text) || /^(0*|x+)$/.test(text)
}
