/** The form in which texts are searched: without accents and case, however the disk wrote them. */
export function normalizeText(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
}

/** Tells whether such a text has all words of a query, in whatever order. */
export function holdsWords(query: string): (normalized: string) => boolean {
  const words = normalizeText(query).split(/\s+/).filter(Boolean)
  return (normalized) => words.every((word) => normalized.includes(word))
}
