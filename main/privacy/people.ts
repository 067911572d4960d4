import { createHmac } from 'node:crypto'
import { wordsOfName } from './names'
import { isPlaceholder } from './placeholders'

/** What tells one person from another. Each text can be the digest of what it stands for. */
export interface Person {
  /** Empty when it isn't known, like the birth date. */
  number: string
  birthDate: string
  names: string[]
}

/** From what the files of one person say, in which a name may be written in several ways. */
export function personOf(told: { number: string; name: string; birthDate: string }[]): Person {
  const known = (texts: string[]) =>
    texts
      .map((text) => text.trim().toLowerCase())
      .filter(isKnown)
      .sort()[0] ?? ''
  return {
    number: known(told.map(({ number }) => number)),
    birthDate: known(told.map(({ birthDate }) => birthDate.replace(/\D/g, ''))),
    names: [...new Set(told.flatMap(({ name }) => wordsOfName(name)))].sort(),
  }
}

function isKnown(text: string): boolean {
  return text !== '' && !isPlaceholder(text)
}

/** The number tells people apart. Names are written in several ways: who has none of the other's words is another. */
export function isSamePerson(one: Person, other: Person): boolean {
  if (differ(one.number, other.number)) return false
  if (!one.names.length || !other.names.length) return !one.number === !other.number
  return !haveOtherNames(one, other)
}

/** Whether files under one number are of one person. */
export function areOne(one: Person, other: Person): boolean {
  return !differ(one.birthDate, other.birthDate) && isSamePerson(one, other)
}

/** What two files tell of one person. */
export function combined(one: Person, other: Person): Person {
  return {
    number: one.number || other.number,
    birthDate: one.birthDate || other.birthDate,
    names: [...new Set([...one.names, ...other.names])],
  }
}

export function haveOtherNames(one: Person, other: Person): boolean {
  const both = one.names.length > 0 && other.names.length > 0
  return both && !one.names.some((word) => other.names.includes(word))
}

/** Whether both are known, and not the same. */
export function differ(one: string, other: string): boolean {
  return one !== '' && other !== '' && one !== other
}

/** The same person in a form that can be kept: who has the secret can recognise them, and nobody read who they are. */
export function disguise({ number, birthDate, names }: Person, secret: string): Person {
  const hide = (text: string) =>
    text && createHmac('sha256', secret).update(`person:${text}`).digest('base64url').slice(0, 16)
  return { number: hide(number), birthDate: hide(birthDate), names: names.map(hide) }
}
