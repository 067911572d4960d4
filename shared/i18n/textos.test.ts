import { expect, test } from 'vitest'
import { CATALOGOS } from './catalogos'
import type { Texto } from './familia'
import { FAMILIAS } from './familias'

const entries = FAMILIAS.flatMap((family) => Object.entries<Texto>(family))

const KEY = /^[a-z][a-z0-9_]*(\.[a-z0-9_-]+)+$/
/** These end like plural forms and are ordinary keys. */
const NOT_PLURAL = new Set([
  'aplicar_ia.secao.outros',
  'laboratorio.categoria.outros',
  'catalogo.eeg-localizacao-de-fonte.param.ajuste_dipolo.opcao.um',
])

const placeholders = (text: string) => [...text.matchAll(/\{[a-z_][a-z0-9_]*\}/g)].join()

function problemOf(key: string, texts: Texto): string | null {
  if (!KEY.test(key)) return 'the key is written differently from the others'
  if (texts.some((text) => !text.trim() || text === key)) return 'a text is missing'
  if (texts.some((text) => /[\n\t\\\u00a0]/.test(text))) return 'a text holds a line break, a tab or the like'
  if (new Set(texts.map(placeholders)).size > 1) return 'the languages have different placeholders'
  const other = key.endsWith('.um') ? key.replace(/um$/, 'outros') : key.replace(/\.outros$/, '.um')
  if (!NOT_PLURAL.has(key) && !CATALOGOS.pt.has(other)) return `"${other}" is missing`
  return null
}

test('every text can be shown in every language', () => {
  const problems = entries
    .map(([key, texts]) => [key, problemOf(key, texts)])
    .filter(([, problem]) => problem)
  expect(Object.fromEntries(problems)).toEqual({})
})

test('no key stands in two files', () => {
  const seen = new Set<string>()
  const repeated = entries.map(([key]) => key).filter((key) => seen.has(key) || !seen.add(key))
  expect(repeated).toEqual([])
})
