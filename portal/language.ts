/** A text in Portuguese, English and Spanish. */
export type Text = readonly [pt: string, en: string, es: string]

const LANGUAGES = ['pt', 'en', 'es'] as const
export type Language = (typeof LANGUAGES)[number]

/** The first language of an Accept-Language header that we speak: both "es" and "en-GB,en;q=0.9" occur. */
export function preferredLanguage(header: string | undefined): Language {
  const wanted = (header ?? '')
    .split(',')
    .map((entry) => {
      const [tag = '', ...parameters] = entry.trim().toLowerCase().split(';')
      const quality = parameters.find((parameter) => parameter.trim().startsWith('q='))
      return { language: tag.split('-')[0], weight: quality ? Number(quality.trim().slice(2)) || 0 : 1 }
    })
    .filter((entry) => entry.weight > 0)
    .sort((a, b) => b.weight - a.weight)
  for (const { language } of wanted) {
    const known = LANGUAGES.find((name) => name === language)
    if (known) return known
  }
  return 'pt'
}

export function say(language: Language, text: Text): string {
  return text[LANGUAGES.indexOf(language)]!
}
