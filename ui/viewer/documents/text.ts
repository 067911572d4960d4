import { errorMessage, type Translate } from '../../shell'

export type Mode = 'json' | 'md' | 'plain'

export interface Match {
  line: number
  start: number
  end: number
}

const MAX_MATCHES = 2000

export function modeOf(name: string): Mode {
  const extension = name.toLowerCase().split('.').slice(1).at(-1)
  if (extension === 'json') return 'json'
  return extension === 'md' || extension === 'markdown' ? 'md' : 'plain'
}

/** Where the query stands, in the order of reading, whatever the case. `truncated` when there may be more. */
export function findMatches(lines: string[], query: string): { matches: Match[]; truncated: boolean } {
  const matches: Match[] = []
  const wanted = lowerCase(query)
  if (!wanted) return { matches, truncated: false }
  for (const [line, text] of lines.entries()) {
    const lower = lowerCase(text)
    for (
      let start = lower.indexOf(wanted);
      start >= 0;
      start = lower.indexOf(wanted, start + wanted.length)
    ) {
      matches.push({ line, start, end: start + wanted.length })
      if (matches.length === MAX_MATCHES) return { matches, truncated: true }
    }
  }
  return { matches, truncated: false }
}

/** Every character keeps its place: a few, like "İ", would become two. */
function lowerCase(text: string): string {
  const lower = text.toLowerCase()
  if (lower.length === text.length) return lower
  return text.replace(/./gsu, (character) => {
    const other = character.toLowerCase()
    return other.length === character.length ? other : character
  })
}

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json }
export type ParsedJson = { value: Json; formatted: string } | { problem: unknown }

export function parseJson(text: string): ParsedJson {
  let value: Json
  try {
    value = JSON.parse(text)
  } catch (problem) {
    return { problem }
  }
  try {
    return { value, formatted: JSON.stringify(value, null, 2) }
  } catch {
    // Nested so deeply that it can't be written out.
    return { value, formatted: text }
  }
}

/** Where the parser stopped, as far as it says. */
export function jsonErrorPt(problem: unknown, t: Translate): string {
  const message = errorMessage(problem)
  const [, linha, coluna] = /line (\d+) column (\d+)/.exec(message) ?? []
  if (linha) return t('texto.json.erro_linha_coluna', { linha, coluna })
  const [, posicao] = /position (\d+)/.exec(message) ?? []
  return posicao ? t('texto.json.erro_caractere', { posicao }) : t('texto.json.erro_sintaxe')
}
