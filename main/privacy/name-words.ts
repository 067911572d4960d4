import lists from '../../r-library/lib/data/name-words.txt?raw'

/** Words that stand where names do and name nobody, of one kind. */
export function wordsFor(kind: 'placeholder' | 'particle' | 'title'): Set<string> {
  const lines = lists.split('\n').map((line) => line.trim().split(' '))
  return new Set(lines.flatMap(([own, ...words]) => (own === kind ? words : [])))
}
