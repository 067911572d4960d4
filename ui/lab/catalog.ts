/*
 * Turns the scripts into the lab's searchable card list and describes their categories and model
 * states. catalogo does the costly part, translating, normalising and sorting, and filtrar then
 * narrows its result without changing the order. useCatalog joins the two with separate memos, so
 * a changed filter reuses the prepared items. The remaining helpers need no store.
 */
import { useMemo } from 'react'
import { SCRIPT_CATEGORIES } from '../../shared/constants'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { RScriptMeta } from '../../shared/scripts'
import { type Models, modelosDeEtiquetas } from '../models'
import { holdsWords, normalizeText, type Translate, traduzirMeta, useI18n, useStore } from '../shell'
import { type LabState, useLab } from './state'

export interface CatalogItem {
  /** In the screen's language. */
  meta: RScriptMeta
  /**
   * Found through the card's tags; a card with an empty list is dropped when somenteComIa is on.
   */
  modelos: ModelCatalogEntry[]
  /** Everything that a search looks at, normalised. */
  texto: string
}

/** The cards that pass the filters, by title. */
export function useCatalog({ porId }: Models): CatalogItem[] {
  const { t } = useI18n()
  const scripts = useStore((state) => state.scripts)
  const busca = useLab((state) => state.busca)
  const categoria = useLab((state) => state.categoria)
  const somenteComIa = useLab((state) => state.somenteComIa)
  const items = useMemo(() => catalogo(t, scripts, porId), [t, scripts, porId])
  return useMemo(
    () => filtrar(items, { busca, categoria, somenteComIa }),
    [items, busca, categoria, somenteComIa],
  )
}

/** The sorted cards with their search texts: worked out once, not at each letter of a search. */
export function catalogo(t: Translate, scripts: RScriptMeta[], porId: Models['porId']): CatalogItem[] {
  // The order follows Portuguese rules in whichever language the titles are shown, with accented
  // letters beside their plain ones.
  const { compare } = new Intl.Collator('pt-BR')
  return scripts
    .map((script) => {
      const meta = traduzirMeta(t, script)
      const { title, summary, id, category, tags, packages } = meta
      // Built from the translated meta, so a search matches the words on the screen; the id is
      // included as well.
      const texto = normalizeText([title, summary, id, category, ...tags, ...packages].join(' '))
      return { meta, modelos: modelosDeEtiquetas(tags, porId), texto }
    })
    .sort((a, b) => compare(a.meta.title, b.meta.title))
}

export function filtrar(
  items: CatalogItem[],
  { busca, categoria, somenteComIa }: Pick<LabState, 'busca' | 'categoria' | 'somenteComIa'>,
): CatalogItem[] {
  // The search words are prepared once here, then tested against each card that passes the cheaper
  // filters.
  const isFound = holdsWords(busca)
  return items.filter(
    ({ meta, modelos, texto }) =>
      (!categoria || meta.category === categoria) && (!somenteComIa || modelos.length > 0) && isFound(texto),
  )
}

export function categoriaDe(
  t: Translate,
  category: string,
): { icon: string; label: string; description: string } {
  // A category that isn't in the constants gets the general icon and texts instead of a missing
  // translation key.
  const known = SCRIPT_CATEGORIES.find(({ value }) => value === category)
  return known
    ? {
        icon: known.icon,
        label: t(`biblioteca.categoria.${known.value}`),
        description: t(`biblioteca.categoria.${known.value}.descricao`),
      }
    : {
        icon: '🧩',
        label: t('laboratorio.categoria.outros'),
        description: t('laboratorio.categoria.outros.descricao'),
      }
}

/** How the weights of a card's models stand, taken together. */
export function estadoDosModelos(
  modelos: ModelCatalogEntry[],
  estadoDe: (entry: ModelCatalogEntry) => ModelStatus,
): ModelStatus['state'] {
  const states = modelos.map((entry) => estadoDe(entry).state)
  // The order decides: one download outweighs an error, and an error outweighs the rest. 'pronto'
  // needs every model ready, so one ready and one absent give 'ausente', as does an empty list,
  // for which every() alone would be true.
  if (states.includes('baixando')) return 'baixando'
  if (states.includes('erro')) return 'erro'
  return states.length > 0 && states.every((state) => state === 'pronto') ? 'pronto' : 'ausente'
}

export const PONTO_MODELO = { ausente: undefined, baixando: 'busy', pronto: 'ok', erro: 'err' } as const
