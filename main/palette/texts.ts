import { IDIOMAS, type Language, traduzir } from '../../shared/i18n'

const MAX_TERMO = 400

/** A key's text, in Portuguese when the language lacks it; the empty text for a key that nobody wrote. */
export function textoDe(idioma: Language, chave: string): string {
  const texto = traduzir(idioma, chave)
  return texto === chave ? '' : texto
}

/** What people of each language would type. */
export function tresIdiomas(...chaves: string[]): string[] {
  return chaves.flatMap((chave) => IDIOMAS.map((idioma) => textoDe(idioma, chave)))
}

/** Search terms, each once: letter case and accents make no difference. */
export function juntar(...termos: (string | undefined)[]): string[] {
  const byMark = new Map<string, string>()
  for (const termo of termos) {
    const texto = termo?.trim().slice(0, MAX_TERMO)
    if (!texto) continue
    const marca = texto
      .toLowerCase()
      .normalize('NFD')
      .replace(/[\u0300-\u036f]/g, '')
    if (!byMark.has(marca)) byMark.set(marca, texto)
  }
  return [...byMark.values()]
}
