import { MODALITIES } from '../../shared/constants'
import type { TextKey } from '../../shared/i18n'
import {
  number,
  type Route,
  type RouteParams,
  SORT_OPTIONS,
  type SortOrder,
  type Translate,
  type TranslatePlural,
} from '../shell'

/** What is looked for: the address of the screen says it, and nothing else does. */
export interface Search {
  words: string
  modality: string
  sort: SortOrder
  /** The whole repository, when there are neither words nor a modality. */
  all: boolean
}

const DEFAULT_SORT: SortOrder = 'newest'

export function searchOf({ params: { q = '', modality = '', sort, all } }: Route): Search {
  return { words: q.trim(), modality: modality.trim(), sort: normalizeSort(sort), all: all === '1' }
}

/** The address's parameters for a search. */
export function paramsOf({ words, modality, sort, all }: Search): RouteParams {
  return {
    q: words || null,
    modality: modality || null,
    sort: sort === DEFAULT_SORT ? null : sort,
    all: all && !words && !modality ? 1 : null,
  }
}

export function isSearched({ words, modality, all }: Search): boolean {
  return words !== '' || modality !== '' || all
}

function normalizeSort(raw: string | undefined): SortOrder {
  return SORT_OPTIONS.find(({ value }) => value === raw)?.value ?? DEFAULT_SORT
}

export function modalityKey(value: (typeof MODALITIES)[number]['value']): TextKey {
  return `explorar.modalidade.${value || 'todas'}`
}

export function modalityLabel(value: string, t: Translate): string {
  const known = MODALITIES.find((modality) => modality.value === value)
  return known ? t(modalityKey(known.value)) : value.toUpperCase()
}

/** "Showing 24 datasets for “memory” · Magnetic resonance (MRI)" */
export function foundLabel(
  { words, modality }: Search,
  count: number,
  { t, tn }: { t: Translate; tn: TranslatePlural },
): string {
  const parts = [
    tn('explorar.subtitulo.resultados', count, { n: number(count) }),
    words && t('explorar.subtitulo.para_termo', { termo: words }),
    modality && t('explorar.subtitulo.modalidade', { modalidade: modalityLabel(modality, t) }),
    !words && !modality && t('explorar.subtitulo.acervo_completo'),
  ]
  return parts.filter(Boolean).join(' ')
}
