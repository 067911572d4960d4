/*
 * Holds the logic of the gallery apart from its drawing: it reads filters from an address, builds
 * the text that a search looks through, and filters, sorts and groups the models. `termosDoModelo`
 * has to run before `filtrarModelos`, which gets the finished texts by model id.
 * `agruparPorFamilia` then takes what is left. The functions change none of the lists they are
 * given.
 */
import type { ImageKind } from '../../shared/files'
import { IDIOMAS, type Language, type TextKey, traduzir } from '../../shared/i18n'
import type { ModelCatalogEntry } from '../../shared/models'
import { modelosQueLeem, modelosQuePedem } from '../models'
import { holdsWords, normalizeText } from '../shell'

const FAMILIA_OUTROS = 'outros'
/**
 * The order here is the order on the page.
 */
const FAMILIES = [
  ...['tumor', 'lesao', 'anatomia', 'biomarcador', 'triagem', 'sinal', 'preparo', 'interativo'],
  FAMILIA_OUTROS,
]
const ICONE_DA_FAMILIA: Record<string, string> = {
  tumor: '🔬',
  lesao: '🩸',
  anatomia: '🧩',
  biomarcador: '📐',
  triagem: '🔎',
  sinal: '〰️',
  preparo: '🧰',
  interativo: '🖱️',
}
const CAMPOS_DA_BUSCA = ['titulo', 'proposito', 'populacao', 'ressalva']

export interface GalleryFilters {
  busca: string
  /** Of each list, any one will do; none for all. */
  familias: string[]
  modalidades: ImageKind[]
  /** An MRI sequence that the models ask for. */
  sequencia: string | null
  /** Only those that fit the open document. */
  serve: boolean
  instalados: boolean
}

/**
 * Whoever spreads this shares its lists, so they must not be changed in place.
 */
export const NO_FILTERS: GalleryFilters = {
  busca: '',
  familias: [],
  modalidades: [],
  sequencia: null,
  serve: false,
  instalados: false,
}

/** What the screen's address asks to see. */
export function filtersOf({ familia, tipo, sequencia }: Record<string, string>): GalleryFilters {
  // Missing or empty values leave a filter open. "lesao,preparo" asks for two families, while
  // `tipo` gives a single kind, taken over unchecked.
  return {
    ...NO_FILTERS,
    familias: familia ? familia.split(',') : [],
    modalidades: tipo ? [tipo as ImageKind] : [],
    sequencia: sequencia || null,
  }
}

export function familyOf({ familia }: ModelCatalogEntry): string {
  return familia ?? FAMILIA_OUTROS
}

export function familyIcon(familia: string): string {
  return ICONE_DA_FAMILIA[familia] ?? '🤖'
}

/** The families that a catalogue holds, in their order. */
export function familiesOf(catalogo: ModelCatalogEntry[]): string[] {
  const held = new Set(catalogo.map(familyOf))
  // Known families come first in their fixed order, then the others as they turn up. If the models
  // hold "x", "sinal" and "tumor", the result is "tumor", "sinal", "x".
  return [...new Set([...FAMILIES, ...held])].filter((familia) => held.has(familia))
}

export function modalitiesOf(catalogo: ModelCatalogEntry[]): ImageKind[] {
  return [...new Set(catalogo.flatMap(({ modalidades }) => modalidades))]
}

/** All that a search looks at, in every language: whoever learned a name in another one finds it too. */
export function termosDoModelo(entry: ModelCatalogEntry, languages: readonly Language[] = IDIOMAS): string {
  const { id, repo, tarefa, familia } = entry
  // Text keys are written with underscores: "brats-glioma" leads to "modelos.brats_glioma.titulo".
  const prefix = `modelos.${id.replaceAll('-', '_')}`
  const keys = [...CAMPOS_DA_BUSCA.map((field) => `${prefix}.${field}`), `galeria.familia.${familyOf(entry)}`]
  // A text equal to its key is no translation and is left out, or else a search for "titulo" would
  // find models by their keys. The index fits because the filter runs over the full list of
  // translations for one language.
  const texts = languages.flatMap((idioma) =>
    keys.map((key) => traduzir(idioma, key as TextKey)).filter((text, i) => text !== keys[i]),
  )
  return normalizeText([id, repo, tarefa, familia, ...texts].filter(Boolean).join(' '))
}

/**
 * What an entry cannot tell about itself and the caller has to supply.
 */
interface Knowledge {
  termos: ReadonlyMap<string, string>
  /** Whether a model could read the open document. */
  serve: (entry: ModelCatalogEntry) => boolean
  ready: readonly string[]
}

export function filtrarModelos(
  catalogo: ModelCatalogEntry[],
  { busca, familias, modalidades, sequencia, serve, instalados }: GalleryFilters,
  known: Knowledge,
): ModelCatalogEntry[] {
  // Prepared once for all entries. Every word has to occur: "stroke glioma" finds nothing if no
  // model has both.
  const isFound = holdsWords(busca)
  // Joins the models of all chosen kinds, since any one of them will do. A model may be in it
  // twice, which does not matter to `includes`.
  const reading = modalidades.flatMap((kind) => modelosQueLeem(catalogo, kind))
  // The sequence narrows the list first, then all the other conditions must hold together. A model
  // without search texts is found only by a search that the empty text passes.
  return (sequencia ? modelosQuePedem(catalogo, sequencia) : catalogo).filter(
    (entry) =>
      (familias.length === 0 || familias.includes(familyOf(entry))) &&
      (modalidades.length === 0 || reading.includes(entry)) &&
      (!instalados || known.ready.includes(entry.id)) &&
      (!serve || known.serve(entry)) &&
      isFound(known.termos.get(entry.id) ?? ''),
  )
}

export interface FamilyGroup {
  familia: string
  modelos: ModelCatalogEntry[]
}

export function agruparPorFamilia(modelos: ModelCatalogEntry[], local: string): FamilyGroup[] {
  // `compare` is bound to its collator, so it can be used on its own.
  const { compare } = new Intl.Collator(local)
  // Sorts a copy, as the given list may be the catalogue itself. One sort is enough, because
  // filtering by family keeps the order.
  const sorted = modelos.toSorted((a, b) => compare(a.titulo, b.titulo))
  return familiesOf(sorted).map((familia) => ({
    familia,
    modelos: sorted.filter((entry) => familyOf(entry) === familia),
  }))
}
