import { hasUsualName, isOrdinary, lettersOf } from './possible-names'
import { isPhrase, SAINT, saysOfSomebody, speaksOfSomebody } from './remarks'
import { isGivenName, isName, isUsualName } from './single-words'

/** What below "local" is somebody's. Towns are called after people, too: "Vitória", "São José dos Campos", "João Pessoa". */
export function noPlacesAmong(values: string[]): string[] {
  const areAddresses = values.filter((value) => ADDRESS.test(value)).length * 2 >= values.length
  const people = values.filter(isWrittenAsSomebody)
  // Some towns are called "Charlotte" and "Vitória", but hardly all.
  const named = values.filter((value) => isGivenName(value) && hasUsualName(value))
  const areNamed = values.length > 2 && named.length * 5 > values.length * 4
  if (areAddresses || areNamed || (people.length > 1 && people.length * 3 > values.length)) return values
  // "Estado" is "status", too, and then "Rui Lima" and "hija (Rosa) respondió" stand beside "pendiente".
  const areMixed = values.some((value) => /^\p{Ll}/u.test(value) && isOrdinary(value))
  const isNamed = (word: string, i: number) => isGivenName(word) && (isUsualName(word) || i > 0)
  const isSomebody = (value: string) =>
    people.includes(value) || lettersOf(value.replace(SAINT, '')).some(isNamed)
  const isRemarked = (value: string) =>
    ADDRESS.test(value) ||
    IN_PLACES.test(value) ||
    saysOfSomebody(value) ||
    (isPhrase(value) && speaksOfSomebody(value))
  return values.filter((value) => isRemarked(value) || (areMixed && isSomebody(value)))
}

/** "Rua Direita, 5" and "12 Main Street", but not "Distrito 12". Among towns "UBS Vila Nova 2" stays alone. */
const ADDRESS = /^\d{1,4} \p{L}+ \p{L}|\p{L} \p{L}+,? \d{1,5}$/u

/** "Dr. Palacios", and a site that is somebody's page. */
const IN_PLACES = /(?<!\p{L})(dr|prof)a?[. ]|:\/\//iu

/** "Rui Lima", "R. Lima" and "Rui L.". */
function isWrittenAsSomebody(text: string): boolean {
  const [given = '', ...family] = lettersOf(text)
  const last = family.at(-1) ?? ''
  const isFamily = isName(last) || (last !== '' && text.endsWith('.'))
  return (given.length === 1 || isGivenName(given)) && isFamily
}
