import { SCRIPT_CATEGORIES } from '../../shared/constants'
import { IDIOMAS, type Language, type TextKey, traduzir } from '../../shared/i18n'
import type { RScriptMeta } from '../../shared/scripts'
import {
  holdsWords,
  normalizeText,
  number,
  type Translate,
  type TranslatePlural,
  tituloDoScript,
  traduzirMeta,
} from '../shell'

export interface CatalogCard {
  /** In the screen's language. */
  card: RScriptMeta
  /** Everything that a search looks at, normalised. */
  text: string
}

export interface CardFilters {
  query: string
  /** Alternatives; none for any. */
  categories: string[]
  onlyRunnable: boolean
}

export const NO_FILTERS: CardFilters = { query: '', categories: [], onlyRunnable: false }

export interface Category {
  key: string
  icon: string
}

export interface CardGroup extends Category {
  cards: RScriptMeta[]
}

/** The names of the installed R packages; null while nobody knows. */
export type InstalledPackages = ReadonlySet<string> | null

export const OTHER_CATEGORY: Category = { key: 'outras', icon: '🧩' }

export function categoryInfo(category: string): Category {
  const known = SCRIPT_CATEGORIES.find(({ value }) => value === category)
  return known ? { key: known.value, icon: known.icon } : OTHER_CATEGORY
}

export function categoryLabelKey(key: string): TextKey {
  return `biblioteca.categoria.${key}` as TextKey
}

export function categoryDescriptionKey(key: string): TextKey {
  return `biblioteca.categoria.${key}.descricao` as TextKey
}

/** The cards with their search texts: worked out once, not at each letter of a search. */
export function catalogOf(
  t: Translate,
  scripts: RScriptMeta[],
  languages: readonly Language[] = IDIOMAS,
): CatalogCard[] {
  return scripts.map((script) => {
    const card = traduzirMeta(t, script)
    // Whoever learned an analysis by its name in another language finds it too.
    const titles = languages.map((idioma) => tituloDoScript((key) => traduzir(idioma, key), script))
    const text = normalizeText([card.title, card.summary, ...card.tags, card.id, ...titles].join(' '))
    return { card, text }
  })
}

export function filterCards(
  catalog: CatalogCard[],
  { query, categories, onlyRunnable }: CardFilters,
  installed: InstalledPackages,
): RScriptMeta[] {
  const isFound = holdsWords(query)
  return catalog
    .filter(
      ({ card, text }) =>
        (categories.length === 0 || categories.includes(card.category)) &&
        (!onlyRunnable || isRunnable(card, installed)) &&
        isFound(text),
    )
    .map(({ card }) => card)
}

/** The cards by category, in the order of the categories, by title in each. */
export function groupCards(cards: RScriptMeta[]): CardGroup[] {
  const groups: CardGroup[] = [
    ...SCRIPT_CATEGORIES.map(({ value }) => categoryInfo(value)),
    OTHER_CATEGORY,
  ].map((category) => ({ ...category, cards: [] }))
  const byKey = new Map(groups.map((group) => [group.key, group]))
  for (const card of cards) byKey.get(categoryInfo(card.category).key)!.cards.push(card)
  for (const group of groups) group.cards.sort((a, b) => byTitle.compare(a.title, b.title))
  return groups.filter((group) => group.cards.length > 0)
}

export function missingPackages(packages: string[], installed: InstalledPackages): string[] | null {
  return installed && packages.filter((name) => !installed.has(name))
}

function isRunnable({ packages }: RScriptMeta, installed: InstalledPackages): boolean {
  return missingPackages(packages, installed)?.length === 0
}

/** What the catalogue holds, whatever the filters hide. */
export function countsOf(
  t: Translate,
  tn: TranslatePlural,
  cards: RScriptMeta[],
  installed: InstalledPackages,
): string {
  const mine = cards.filter(({ builtin }) => !builtin).length
  const runnable = installed && cards.filter((card) => isRunnable(card, installed)).length
  return [
    tn('biblioteca.subtitulo.disponiveis', cards.length),
    runnable !== null && t('biblioteca.subtitulo.prontas', { quantidade: number(runnable) }),
    mine > 0 && tn('biblioteca.subtitulo.minhas', mine),
  ]
    .filter(Boolean)
    .join(' · ')
}

const byTitle = new Intl.Collator('pt-BR')
