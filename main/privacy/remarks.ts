import { withoutPlaces } from './places'
import { areStrange, isSurelyNamed, isWordOfTables, lettersOf, pairsIn } from './possible-names'
import { isCapitalized, isGivenName, isName, isOfTest, isUsualName, mayBeName } from './single-words'

/** Mail addresses, birthdays, telephone and other long numbers, and British postcodes. */
const CONTACT =
  /(?<!\p{L})([Bb]orn|[Nn]asc|[Nn]acid).{0,20}\d{4}|\S@\S|(\(\d{2,3}\)|\+\d{2})\s?\d{3}|(?<!\d)(\d{5}[ -]\d{4}|\d{2,3}([ -]\d{3,4}){2})|\d{3}-\d\d-\d{4}|\s(\d{10}|\p{Lu}{4}\d{6})|(?<!\p{L})\p{Lu}{1,2}\d{1,2}\p{Lu}?\s\d\p{Lu}{2}(?!\p{L})/u

/** Who calls, is called or comes along. */
const CALL =
  /(?<!\p{L})(?:ask|tell|call|phone|avisar|ligar|falar|llamar|hablar)(?:\s(?:para|com|con|to|[aà]o?|p\/))?\s(?<called>\p{L}{3,})|(?<!\p{L})(?:with|com|con)\s(?<beside>\p{L}{3,})|(?:^|[.;,]\s)(?<caller>\p{L}{3,})\s(?:rang|called|phoned|ligou|llam[oó])(?!\p{L})/giu

/**
 * Whether a text names somebody in passing, as "ligar para Ana" and "联系王芳" do, or tells how to reach one. What stands below a
 * heading `isOfPeople`, or among remarks, may be a name alone.
 */
export function speaksOfSomebody(
  remark: string,
  { isOfPeople = false, isAmongRemarks = false } = {},
): boolean {
  const text = withoutPlaces(asWritten(remark))
  const words = lettersOf(text)
  const isAlone = !/\s/.test(text)
  // Alone, "Skyra" and "Vida" are things.
  const isTold = !isAlone || isOfPeople || isAmongRemarks
  const isCalled = (word: string) =>
    isUsualName(word)
      ? !/^\p{Lu}{1,3}$/u.test(word) && (isTold || (isCapitalized(word) && isGivenName(word)))
      : isTold && isCapitalized(word) && isName(word) && mayBeName(word)
  const isSomebody = (word: string) =>
    isCapitalized(word) &&
    word.length > 2 &&
    (mayBeName(word) || (isName(word) && !isOfTest(word)) || (isOfPeople && !isWordOfTables(word)))
  return (
    CONTACT.test(text) ||
    isSurelyNamed(text) ||
    hasCall(text) ||
    words.some((word) => isCalled(word) || (/^\p{Lo}/u.test(word) && mayBeName(word))) ||
    (isTold && lettersOf(isAlone ? text : withSmallStarts(text)).some(isSomebody)) ||
    pairsIn(text).some((pair) => pair.every((word) => isName(word) || mayBeName(word)) || areStrange(pair))
  )
}

/** "ANA LIMA NÃO VEIO" as "Ana Lima Não Veio". */
function asWritten(text: string): string {
  const isInCapitals = /\p{Lu}\s+\p{Lu}/u.test(text) && !/\p{Ll}/u.test(text)
  return isInCapitals ? text.replace(/(?<=\p{L})\p{L}+/gu, (letters) => letters.toLowerCase()) : text
}

/** Sentences begin with a capital anyway. */
function withSmallStarts(text: string): string {
  return text.replace(/(^|\p{L}{6}[.!?]\s+)\P{L}*\p{Lu}/gu, (start) => start.toLowerCase())
}

function hasCall(text: string): boolean {
  return Array.from(text.matchAll(CALL)).some(({ groups: { called, beside, caller } = {} }) => {
    const word = called ?? beside ?? caller!
    return (called || isCapitalized(word)) && (isName(word) || !isWordOfTables(word))
  })
}
