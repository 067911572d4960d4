// Which case each mask of two lists is of, where only both lists together show which words of names and folders tell it: of "pred/017.nii"
// and "ref/017/T1.nii" these are the name and the folder, since what stands there leaves each mask the fewest possible partners.

import { withMoments } from './moments'

/** The words of a file at one place of all names of its list; '' where it has none. */
type Place = string[]

const MAX_FOLDERS = 4
const MAX_WORDS = 8

/**
 * The words at one place in the names of the one list, and at one in those of the other, tell the cases: those places which leave the masks
 * the fewest possible partners. Others are added as long as they leave fewer, such as the visits. `nameOf` gives a file's name without
 * what only says which mask it is. The answer has a key for each file of both lists, '' where nothing tells.
 */
export function casesOf(lists: [string[], string[]], nameOf: (path: string) => string): [string[], string[]] {
  const places = lists.map((paths) => placesOf(paths, nameOf))
  // The person's number can't tell the visit, too.
  const used = new Set<Place>()
  const left = (...kinds: (keyof Places)[]) =>
    places.map((one) => kinds.flatMap((kind) => one[kind]).filter((place) => !used.has(place))) as [
      Place[],
      Place[],
    ]
  let told: Told = { count: 0, apart: 0, keys: [lists[0].map(() => ''), lists[1].map(() => '')], at: [] }
  for (;;) {
    // A number alone may be a version's or a lesion's, and not the visit's.
    const more = withPlaces(told, left('words')) ?? withPlaces(told, left('words', 'numbers'))
    if (!more) return told.keys
    told = more
    for (const place of more.at) used.add(place)
  }
}

interface Places {
  words: Place[]
  /** Those of which only the number at the end of a word counts. */
  numbers: Place[]
}

interface Told {
  /** So many keys both lists have. One that stands twice as often in one of them counts half. */
  count: number
  /** So many keys they have together. */
  apart: number
  keys: [string[], string[]]
  /** The places that were added last. */
  at: Place[]
}

/** Adds to the keys the words at that place of each list which leave the fewest possible partners; null where none leave fewer. */
function withPlaces({ count: before, keys }: Told, [places, others]: [Place[], Place[]]): Told | null {
  let best: Told | null = null
  for (const place of places) {
    const one = joined(keys[0], place)
    const words = countsOf(one)
    for (const otherPlace of others) {
      const other = joined(keys[1], otherPlace)
      const otherWords = countsOf(other)
      const count = casesIn(words, otherWords)
      // Centres may have as many in common where few people have both masks.
      const apart = words.size + otherWords.size
      const isBetter = !best || count > best.count || (count === best.count && apart > best.apart)
      if (count > before && isBetter) best = { count, apart, keys: [one, other], at: [place, otherPlace] }
    }
  }
  return best
}

function countsOf(keys: string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const key of keys) if (key) counts.set(key, (counts.get(key) ?? 0) + 1)
  return counts
}

function casesIn(words: Map<string, number>, others: Map<string, number>): number {
  let cases = 0
  for (const [word, count] of words) {
    const otherCount = others.get(word) ?? 0
    cases += Math.min(count, otherCount) / Math.max(count, otherCount)
  }
  return cases
}

function joined(keys: string[], place: Place): string[] {
  return place.map((word, i) => word && `${keys[i]}/${word}`)
}

/** Words and two words in a row, at each place from the beginning and from the end: of the name first, then of each folder above. */
function placesOf(paths: string[], nameOf: (path: string) => string): Places {
  const found = new Map<string, Place>()
  const levels = paths.map((path) => {
    const folders = path.split(/[/\\]/).slice(0, -1).reverse().slice(0, MAX_FOLDERS)
    return [nameOf(path), ...folders].map(wordsOf)
  })
  const add = (wordOf: (words: string[], at: number) => string | undefined, least: number) => {
    for (let level = 0; level <= MAX_FOLDERS; level++) {
      for (let at = 0; at < MAX_WORDS; at++) {
        const place = levels.map((of) => wordOf(of[level] ?? [], at) ?? '')
        const key = place.join('\n')
        if (new Set(place).size >= least && !found.has(key)) found.set(key, place)
      }
    }
  }
  for (const count of [2, 1]) {
    add((words, at) => runOf(words, at, count), 1)
    add((words, at) => runOf(words, words.length - at - count, count), 1)
  }
  const words = [...found.values()]
  // A word that all files have may be one of the other list's visits. But nobody knows what its number alone would be.
  add((words, at) => /\d+$/.exec(words[at] ?? '')?.[0], 2)
  add((words, at) => /\d+$/.exec(words.at(-1 - at) ?? '')?.[0], 2)
  return { words, numbers: [...found.values()].slice(words.length) }
}

/** Two words are one, but for two numbers: "lmc17", and "1 17". */
function runOf(words: string[], from: number, count: number): string {
  const run = words.slice(from, from + count)
  return run.length === count ? run.join(' ').replace(/(?<!\d) | (?!\d)/g, '') : ''
}

/** Words end at marks and where letters follow a number. "LMC017" is "lmc17". */
function wordsOf(text: string): string[] {
  return withMoments(text)
    .replace(/(?<=\d)(?=\p{L})/gu, ' ')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
    .map((word) => word.replace(/(?<!\d)0+(?=\d)/, ''))
}
