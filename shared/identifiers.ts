// How the same person's identifier is written in several places.

/** "sub-P_017" and "p017" are written alike. */
export function spellingOf(text: string): string {
  return wordsOf(text).join('')
}

/** What is left of an identifier without the letters in front, word by word, and without zeros: "LMC-P017" is lmcp17, p17 and 17. */
export function formsOf(text: string): string[] {
  const parted = wordsOf(text)
    .join(' ')
    .replace(/(?<!\S)(\p{L}+)(?=\d)/gu, '$1 ')
    .replace(/^([\p{L} ]*)0+(?=\d)/u, '$1')
  const forms: string[] = []
  for (let rest = parted, before = ''; rest !== before; ) {
    forms.push(rest.replaceAll(' ', ''))
    before = rest
    rest = rest.replace(/^\p{L}+ (?=.*\d)/u, '')
  }
  return forms
}

function wordsOf(text: string): string[] {
  return text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/^\s*sub([-_ ]|(?=\d))/, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
}
