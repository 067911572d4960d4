import { createHmac } from 'node:crypto'
import { comparedWords, type NameWord, wordsOfName } from './names'
import { isPlaceholder } from './placeholders'

/** What tells one person from another. Each text can be the digest of what it stands for. */
export interface Person {
  /** Empty when it isn't known, like the birth date and the sex. */
  number: string
  birthDate: string
  /** Missing in people who were kept before it counted, like `words`. */
  sex?: string
  /** Only those of letters, in each spelling. */
  names: string[]
  words?: NameWord[]
}

/** As a file tells it. */
export function personOf(told: { number: string; name: string; birthDate: string; sex: string }): Person {
  const known = (text: string) => (isPlaceholder(text) ? '' : text.trim().toLowerCase())
  const number = known(told.number)
  return {
    number,
    birthDate: known(told.birthDate.replace(/\D/g, '')),
    // Scanners also write "O" where nobody typed it.
    sex: known(told.sex).replace(/^o.*/, ''),
    names: [...new Set(wordsOfName(told.name))].sort(),
    // A name that repeats the number tells no more.
    words: known(told.name) === number ? [] : comparedWords(told.name),
  }
}

/**
 * Another number, birth date or sex is another person, and so is a name where each has a word that the other lacks. Who
 * bears no name is known by the number.
 */
export function isSamePerson(one: Person, other: Person): boolean {
  if (differ(one.number, other.number) || differ(one.birthDate, other.birthDate)) return false
  if (differ(one.sex ?? '', other.sex ?? '')) return false
  const known = one.words && other.words ? [one.words, other.words] : [one, other].map(earlierWords)
  // Nobody can compare "Wang" with "王".
  const pairs = [true, false].map((latin) =>
    known.map((words) => words.filter((word) => word.latin === latin)),
  )
  const comparable = pairs.filter(([ones, others]) => ones!.length && others!.length)
  if (comparable.length)
    return !comparable.some(([ones, others]) => lacks(ones!, others!) && lacks(others!, ones!))
  return one.number ? one.number === other.number : !other.number && !known.flat().length
}

function earlierWords({ names }: Person): NameWord[] {
  return names.map((name) => ({ forms: [name], initial: '', latin: true }))
}

/** Whether some of the words aren't among the others. */
function lacks(others: NameWord[], words: NameWord[]): boolean {
  return words.some((word) => !others.some((other) => isLike(word, other)))
}

function isLike(one: NameWord, other: NameWord): boolean {
  return (
    one.forms.some((form) => other.forms.includes(form)) ||
    one.forms.includes(other.initial) ||
    other.forms.includes(one.initial)
  )
}

/**
 * Who is who among those of whom files tell: a number for each person, and null for who may be one of several. "Ana
 * Souza" and "Ana Lima" are one where a third file knows "Ana Souza Lima".
 */
export function tellApart(told: (Person | null)[]): (number | null)[] {
  const people: Person[] = []
  const found = new Map<Person | null, number>()
  for (const one of fullestFirst(told.filter((one) => one !== null))) {
    const [k = people.length, ...others] = people.flatMap((person, k) =>
      isSamePerson(person, one) ? [k] : [],
    )
    if (others.length) continue
    people[k] = people[k] ? combined(people[k], one) : one
    found.set(one, k)
  }
  return told.map((one) => found.get(one) ?? null)
}

/** What several files tell of one person; null when they are of more than one. */
export function oneOf(told: Person[]): Person | null {
  const [first, ...others] = fullestFirst(told)
  let person = first!
  for (const other of others) {
    if (!isSamePerson(person, other)) return null
    person = combined(person, other)
  }
  return person
}

function fullestFirst(told: Person[]): Person[] {
  const known = ({ number, birthDate, sex, words = [] }: Person) =>
    [number, birthDate, sex].filter(Boolean).length + words.length
  return [...told].sort((one, other) => known(other) - known(one))
}

export function combined(one: Person, other: Person): Person {
  const words = other.words ?? earlierWords(other)
  const isNew = ({ forms }: NameWord) =>
    !words.some((word) => word.forms.some((form) => forms.includes(form)))
  return {
    number: one.number || other.number,
    birthDate: one.birthDate || other.birthDate,
    sex: one.sex || other.sex,
    names: [...new Set([...one.names, ...other.names])],
    words: [...words, ...(one.words ?? earlierWords(one)).filter(isNew)],
  }
}

export function haveOtherNames(one: Person, other: Person): boolean {
  const both = one.names.length > 0 && other.names.length > 0
  return both && !one.names.some((word) => other.names.includes(word))
}

/** Whether both are known, and not the same. */
function differ(one: string, other: string): boolean {
  return one !== '' && other !== '' && one !== other
}

/** The same person in a form that can be kept: who has the secret can recognise them, and nobody read who they are. */
export function disguise({ number, birthDate, sex = '', names, words = [] }: Person, secret: string): Person {
  const hide = (text: string) =>
    text && createHmac('sha256', secret).update(`person:${text}`).digest('base64url').slice(0, 16)
  return {
    number: hide(number),
    birthDate: hide(birthDate),
    sex: hide(sex),
    names: names.map(hide),
    words: words.map(({ forms, initial, latin }) => ({
      forms: forms.map(hide),
      initial: hide(initial),
      latin,
    })),
  }
}
