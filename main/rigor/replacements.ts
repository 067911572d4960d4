import { UNSPACED } from '../privacy'

const START = 3
const LETTER = `(?!${UNSPACED})[\\p{L}\\p{N}]`
/** Between two letters or digits. In JSON and in R's code a letter behind "\" belongs to no word, nor do the two behind "%" in addresses. */
const WITHIN_WORD = new RegExp(`(?<!\\\\.|%[\\dA-F]{2})(?<=${LETTER})(?=${LETTER})`, 'uy')

/**
 * Puts other texts in the places of some that are known, of which there can be thousands, where they stand as whole words: "Ana_Souza"
 * also as "ANA SOUZA", but not "ana" in "semana". Of those that begin alike the longest counts.
 */
export function replacerOf(instead: ReadonlyMap<string, string>): (text: string) => string {
  if (instead.size === 0) return (text) => text
  const alike = new Map(Array.from(instead, ([known, other]) => [loose(known), other]))
  const starts = new Set(Array.from(alike.keys(), (known) => known.slice(0, START)))
  const patterns = Array.from(starts, (start) =>
    start.replace(/[^\p{L}\p{N}]/gu, (mark) => (mark === '_' ? '[ _.-]' : `\\${mark}`)),
  )
  const places = new RegExp(`(?=${patterns.join('|')})`, 'gi')
  const lengths = [...new Set(Array.from(alike.keys(), ({ length }) => length))].sort((a, b) => b - a)
  return (text) => {
    const isWithinWord = (index: number) => {
      WITHIN_WORD.lastIndex = index
      return WITHIN_WORD.test(text)
    }
    let replaced = ''
    let end = 0
    for (const { index } of text.matchAll(places)) {
      if (index < end || isWithinWord(index)) continue
      const written = loose(text.slice(index, index + lengths[0]!))
      const length = lengths.find(
        (length) => alike.has(written.slice(0, length)) && !isWithinWord(index + length),
      )
      if (!length) continue
      const other = instead.get(text.slice(index, index + length)) ?? alike.get(written.slice(0, length))
      replaced += text.slice(end, index) + other
      end = index + length
    }
    return replaced + text.slice(end)
  }
}

/** Of the same length. */
function loose(text: string): string {
  const lower = text.toLowerCase()
  return (lower.length === text.length ? lower : text).replace(/[ .-]/g, '_')
}
