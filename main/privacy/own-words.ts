import { IDIOMAS, type Language } from '../../shared/i18n'
import { catalogueOf } from '../../shared/i18n/catalogue'
import { plain } from './names'

const known = new Map<Language, Set<string>>()

/** Whether this application's own texts use a word, alone or of several, in any of its languages: nobody is called "exame" or "scans". */
export function isOwnWord(word: string): boolean {
  const one = plain(word)
  const forms = [one, `${one}s`, one.replace(/s$/, '')]
  return IDIOMAS.some((idioma) => forms.some((form) => wordsOf(idioma).has(form)))
}

/** Read once, which takes some 50 ms a language. */
function wordsOf(idioma: Language): Set<string> {
  let words = known.get(idioma)
  if (!words) {
    const texts = Object.values(catalogueOf(idioma) ?? {}).join(' ')
    // Codes such as "fletcher32" are no words.
    const written = new Set(texts.toLowerCase().match(/(?<!\w)[a-zà-ÿ]{2,}(?!\w)/g))
    words = new Set(Array.from(written, plain))
    known.set(idioma, words)
  }
  return words
}
