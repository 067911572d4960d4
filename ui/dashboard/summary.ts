import { SCRIPT_CATEGORIES } from '../../shared/constants'
import type { TextKey } from '../../shared/i18n'
import type { JobRecord } from '../../shared/jobs'
import type { ModelCatalogEntry } from '../../shared/models'
import type { PublicDatasetNode } from '../../shared/openneuro'
import type { RScriptMeta } from '../../shared/scripts'
import type { Translate } from '../shell'

/** How many of the latest runs and downloads are shown. */
export const ACTIVITY_ROWS = 5
const SUGGESTED_CARDS = 3
const MAX_AUTHORS = 3

export function firstName(name: string): string {
  return name.trim().split(/\s+/)[0]!
}

/** The runs started last. One pass: the list comes in the order of the latest change, with every news. */
export function latestRuns(jobs: JobRecord[]): JobRecord[] {
  const latest: JobRecord[] = []
  for (const job of jobs) {
    const earlier = latest.findIndex(({ startedAt }) => startedAt < job.startedAt)
    if (earlier < 0 && latest.length === ACTIVITY_ROWS) continue
    latest.splice(earlier < 0 ? latest.length : earlier, 0, job)
    latest.length = Math.min(latest.length, ACTIVITY_ROWS)
  }
  return latest
}

export function suggestedCards(scripts: RScriptMeta[], local: string): RScriptMeta[] {
  const { compare } = new Intl.Collator(local)
  return scripts
    .toSorted((a, b) => scriptPriority(a) - scriptPriority(b) || compare(a.title, b.title))
    .slice(0, SUGGESTED_CARDS)
}

function scriptPriority({ category }: RScriptMeta): number {
  return category === 'machine-learning' ? 0 : category === 'qualidade' ? 1 : 2
}

export function categoryOf({ category }: RScriptMeta): { icon: string; label: TextKey } {
  const known = SCRIPT_CATEGORIES.find(({ value }) => value === category)
  return known
    ? { icon: known.icon, label: `painel.categoria.${known.value.replaceAll('-', '_')}` as TextKey }
    : { icon: '🧩', label: 'painel.categoria.outros' }
}

export function authorsLine({ latestSnapshot: { description } }: PublicDatasetNode, t: Translate): string {
  const authors = (description.Authors ?? []).map((name) => name.trim()).filter(Boolean)
  if (authors.length === 0) return t('painel.dataset.sem_autoria')
  const autores = authors.slice(0, MAX_AUTHORS).join(', ')
  const total = authors.length - MAX_AUTHORS
  return total > 0 ? t('painel.dataset.autores_mais', { autores, total }) : autores
}

const LINHAS_IA = [
  { key: 'tumor', icon: '🧫', familias: ['tumor'] },
  { key: 'lesao', icon: '🩹', familias: ['lesao'] },
  { key: 'anatomia', icon: '🧭', familias: ['anatomia', 'preparo'] },
  { key: 'sinal', icon: '〰️', familias: ['sinal'] },
  { key: 'biomarcador', icon: '📈', familias: ['biomarcador'] },
] as const

export interface FamilyRow {
  key: (typeof LINHAS_IA)[number]['key'] | 'outros'
  icon: string
  /** As the gallery's address names them. */
  familia: string
  entries: ModelCatalogEntry[]
}

/** The catalogue by family; what belongs to none comes last. */
export function familyRows(catalogo: ModelCatalogEntry[]): FamilyRow[] {
  const rows: FamilyRow[] = LINHAS_IA.map(({ key, icon, familias }) => ({
    key,
    icon,
    familia: familias.join(','),
    entries: catalogo.filter(({ familia }) => familias.some((own) => own === familia)),
  }))
  const others = catalogo.filter((entry) => !rows.some(({ entries }) => entries.includes(entry)))
  return others.length > 0
    ? [...rows, { key: 'outros', icon: '🧩', familia: 'outros', entries: others }]
    : rows
}
