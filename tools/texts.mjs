// Reads the families of texts (shared/i18n/textos), says what is wrong with them, and makes a catalogue of each language.
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { runInNewContext } from 'node:vm'

export const LANGUAGES = ['pt', 'en', 'es']

const KEY = /^[a-z][a-z0-9_]*(\.[a-z0-9_-]+)+$/
/** These end like plural forms and are ordinary keys. */
const NOT_PLURAL = new Set([
  'aplicar_ia.secao.outros',
  'galeria.familia.outros',
  'laboratorio.categoria.outros',
  'painel.categoria.outros',
  'painel.ia.familia.outros',
  'trabalho.modalidade.outros',
  'catalogo.eeg-localizacao-de-fonte.param.ajuste_dipolo.opcao.um',
])

/** The families by their files, like "config/rigor.ts". */
export function readFamilies(folder) {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name.endsWith('.ts'))
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .sort()
    .map((file) => ({ file, texts: readFamily(join(folder, file)) }))
}

/** A family's file is plain JavaScript but for its import, so it is read in no time and without a compiler. */
function readFamily(path) {
  const code = readFileSync(path, 'utf8')
    .replace(/^import .*familia'$/m, '')
    .replace(/^export default /m, '')
  return runInNewContext(code, { textos: (family) => family }, { filename: path })
}

/** A sentence for each text that could not be shown in every language. */
export function problemsOf(families) {
  const files = new Map()
  const repeated = []
  for (const { file, texts } of families) {
    for (const key of Object.keys(texts)) {
      if (files.has(key)) repeated.push(`${file}: "${key}" stands in ${files.get(key)} too`)
      files.set(key, file)
    }
  }
  const wrong = families.flatMap(({ file, texts }) =>
    Object.entries(texts).flatMap(([key, languages]) => {
      const problem = problemOf(key, languages, files)
      return problem ? [`${file}: "${key}": ${problem}`] : []
    }),
  )
  return [...repeated, ...wrong]
}

function problemOf(key, texts, known) {
  if (!KEY.test(key)) return 'the key is written differently from the others'
  if (texts.some((text) => !text.trim() || text === key)) return 'a text is missing'
  if (texts.some((text) => /[\n\t\\\u00a0]/.test(text))) return 'a text holds a line break, a tab or the like'
  if (new Set(texts.map(placeholders)).size > 1) return 'the languages have different placeholders'
  const other = key.endsWith('.um') ? key.replace(/um$/, 'outros') : key.replace(/\.outros$/, '.um')
  if (!NOT_PLURAL.has(key) && !known.has(other)) return `"${other}" is missing`
  return null
}

function placeholders(text) {
  return [...text.matchAll(/\{[a-z_][a-z0-9_]*\}/g)].join()
}

/** From key to text, in the order of the keys, for each language. */
export function cataloguesOf(families) {
  const entries = families.flatMap(({ texts }) => Object.entries(texts))
  entries.sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0))
  return LANGUAGES.map((_, i) => Object.fromEntries(entries.map(([key, texts]) => [key, texts[i]])))
}
