// Which case each mask of two lists is of, where only both lists together show which words of names and folders tell it: of "pred/017.nii"
// and "ref/017/T1.nii" these are the name and the folder, since there the lists have most words in common.

/** The words of a file at one place of all names of its list; '' where it has none. */
type Place = string[]

const MAX_FOLDERS = 4
const MAX_WORDS = 8
const DAY = /(?<!\d)((?:19|20)\d\d)([-_.]?)(\d\d)\2(\d\d)(?!\d)/g

/**
 * The words at one place in the names of the one list, and at one in those of the other, tell the cases: those places where the lists have
 * most words in common. Others are added as long as they tell more cases apart, such as the visits. `nameOf` gives a file's name without
 * what only says which mask it is. The answer has a key for each file of both lists, '' where nothing tells.
 */
export function casesOf(lists: [string[], string[]], nameOf: (path: string) => string): [string[], string[]] {
  const places = lists.map((paths) => placesOf(paths, nameOf)) as [Place[], Place[]]
  let told: Told = { count: 0, apart: 0, keys: [lists[0].map(() => ''), lists[1].map(() => '')] }
  for (;;) {
    const more = withPlaces(told, places)
    if (!more) return told.keys
    told = more
  }
}

interface Told {
  /** So many cases have masks in both lists. */
  count: number
  /** So many keys both lists have. */
  apart: number
  keys: [string[], string[]]
}

/** Adds to the keys the words at that place of each list which tell the most cases; null where none tell more than before. */
function withPlaces({ count: before, keys }: Told, [places, others]: [Place[], Place[]]): Told | null {
  let best: Told | null = null
  for (const place of places) {
    const one = joined(keys[0], place)
    const words = new Set(one)
    for (const otherPlace of others) {
      if (!otherPlace.some((word) => word && place.includes(word))) continue
      const other = joined(keys[1], otherPlace)
      const otherWords = new Set(other)
      const count = [...otherWords].filter((key) => key && words.has(key)).length
      // Centres may have as many in common where few people have both masks.
      const apart = words.size + otherWords.size
      const isBetter = !best || count > best.count || (count === best.count && apart > best.apart)
      if (count > before && isBetter) best = { count, apart, keys: [one, other] }
    }
  }
  return best
}

function joined(keys: string[], place: Place): string[] {
  return place.map((word, i) => word && `${keys[i]}/${word}`)
}

/** Words, two words in a row, and numbers alone, at each place from the beginning and from the end. What all files have tells nobody. */
function placesOf(paths: string[], nameOf: (path: string) => string): Place[] {
  const found = new Map<string, Place>()
  const levels = paths.map((path) => {
    const folders = path.split(/[/\\]/).slice(0, -1).reverse().slice(0, MAX_FOLDERS)
    return [nameOf(path), ...folders].map(wordsOf)
  })
  const add = (wordOf: (words: string[]) => string | undefined) => {
    for (let level = 0; level <= MAX_FOLDERS; level++) {
      const place = levels.map((of) => wordOf(of[level] ?? []) ?? '')
      if (paths.length === 1 || new Set(place).size > 1) found.set(place.join('\n'), place)
    }
  }
  // Two words are one, but for two numbers: "lmc17", and "1 17".
  const runOf = (words: string[], from: number, count: number) => {
    const run = words.slice(from, from + count)
    return run.length === count ? run.join(' ').replace(/(?<!\d) | (?!\d)/g, '') : ''
  }
  for (let at = 0; at < MAX_WORDS; at++) {
    for (const count of [1, 2]) {
      add((words) => runOf(words, at, count))
      add((words) => runOf(words, words.length - at - count, count))
    }
    // Of a single file nobody knows whether the letters are the person's.
    if (paths.length === 1) continue
    add((words) => /\d+$/.exec(words[at] ?? '')?.[0])
    add((words) => /\d+$/.exec(words.at(-1 - at) ?? '')?.[0])
  }
  return [...found.values()]
}

/** Words end at marks and where letters follow a number; a day is one. "LMC017" is "lmc17". */
function wordsOf(text: string): string[] {
  return text
    .replace(DAY, '$1$3$4')
    .toLowerCase()
    .replace(/(?<=\d)(?=\p{L})/gu, ' ')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
    .map((word) => word.replace(/(?<!\d)0+(?=\d)/, ''))
}
