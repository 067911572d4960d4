import type { Artifact } from '../../shared/jobs'
import { writerByName } from '../../shared/table-numbers'
import { asGiven, localDaTela, metricNumber, type Translate } from '../shell'

export interface ArtifactGroups {
  metrics: Artifact[]
  plots: Artifact[]
  tables: Artifact[]
  texts: Artifact[]
  /** All the others, and tables that came without their rows. */
  files: Artifact[]
}

export const MAX_TEXT_CHARS = 20_000
const NONE = '—'

/** What a run produced, by the way it is shown; each group in the run's order. */
export function groupArtifacts(artifacts: Artifact[]): ArtifactGroups {
  const groups: ArtifactGroups = { metrics: [], plots: [], tables: [], texts: [], files: [] }
  for (const artifact of artifacts) groups[groupOf(artifact)].push(artifact)
  return groups
}

/** The same list when there are no more. */
export function firstOfEachType(artifacts: Artifact[], limit: number): Artifact[] {
  if (artifacts.length <= limit) return artifacts
  const counts = new Map<Artifact['type'], number>()
  return artifacts.filter(({ type }) => {
    const count = (counts.get(type) ?? 0) + 1
    counts.set(type, count)
    return count <= limit
  })
}

function groupOf({ type, table }: Artifact): keyof ArtifactGroups {
  switch (type) {
    case 'metric':
      return 'metrics'
    case 'plot':
    case 'image':
      return 'plots'
    case 'text':
    case 'html':
      return 'texts'
    case 'table':
      return table ? 'tables' : 'files'
    default:
      return 'files'
  }
}

export function metricValue({ title, value, content }: Artifact): string {
  if (typeof value === 'number') return (writerByName(title, [value], localDaTela()) ?? metricNumber)(value)
  if (value?.trim()) return value
  return content?.trim() || NONE
}

/** A run's parameter as a person would write it. */
export function formatParamValue(t: Translate, value: unknown): string {
  if (value === null || value === undefined) return NONE
  if (typeof value === 'boolean') return t(value ? 'resultados.valor.sim' : 'resultados.valor.nao')
  // Whoever repeats a run needs its very seed.
  if (typeof value === 'number') return asGiven(value)
  if (typeof value === 'string') return value.trim() ? value : NONE
  if (Array.isArray(value)) return value.map((item) => formatParamValue(t, item)).join(', ') || NONE
  return JSON.stringify(value) ?? NONE
}
