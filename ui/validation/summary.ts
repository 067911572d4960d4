import type { Artifact } from '../../shared/jobs'
import type { LocalMetric } from '../../shared/rigor'
import { isRecord, lista, numberIn, textoDe } from '../../shared/values'

/** The file in which a validation leaves its figures. */
export const ARQUIVO_VALIDACAO = 'validacao-local.json'

export interface ValidationSummary {
  metricas: Record<string, LocalMetric>
  /** How many cases were measured; absent when the analysis doesn't tell. */
  n?: number
  /** The weights that made the predictions. */
  pesoSha256?: string
}

/** The summary of a validation, or the last of several; null for something else. */
export function lerResumoDaValidacao(value: unknown): ValidationSummary | null {
  if (!isRecord(value)) return null
  if (Array.isArray(value.registros)) return lerResumoDaValidacao(value.registros.at(-1))
  const metricas = normalizarMetricas(value.metricas)
  const n = numberOf(value.n)
  if (Object.keys(metricas).length === 0 && n === undefined) return null
  return {
    metricas,
    ...(n !== undefined && n >= 0 && { n: Math.floor(n) }),
    ...(textoDe(value.pesoSha256) && { pesoSha256: textoDe(value.pesoSha256) }),
  }
}

export function normalizarMetricas(value: unknown): Record<string, LocalMetric> {
  const metrics = Object.entries(isRecord(value) ? value : {}).flatMap(([name, given]) => {
    if (!name || !isRecord(given)) return []
    const metric = {
      mediana: numberOf(given.mediana ?? given.median),
      media: numberOf(given.media ?? given.mean),
      iqr: pairOf(given.iqr),
      ic95: pairOf(given.ic95 ?? given.ic ?? given.ci95),
    }
    const measured = Object.entries(metric).filter(([, found]) => found !== undefined)
    return measured.length > 0 ? [[name, Object.fromEntries(measured) as LocalMetric] as const] : []
  })
  return Object.fromEntries(metrics)
}

const ENDINGS = [
  ['mediana', /\((?:mediana|median|mediano)\)\s*$/i],
  ['media', /\((?:média|media|mean|promedio)\)\s*$/i],
] as const

/** What the outputs of a run tell that left no summary: "Dice (mediana)". */
export function metricasDeArtefatos(artifacts: Artifact[]): Record<string, LocalMetric> {
  const metrics: Record<string, LocalMetric> = {}
  for (const { type, title, value } of artifacts) {
    const found = type === 'metric' ? numberOf(value) : undefined
    const [kind, ending] = ENDINGS.find(([, ending]) => ending.test(title)) ?? []
    const name = ending && title.replace(ending, '').trim()
    if (found !== undefined && kind && name) metrics[name] = { ...metrics[name], [kind]: found }
  }
  return metrics
}

/** A number, or a text that holds one, maybe with a decimal comma. What is empty was not measured. */
function numberOf(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  return numberIn(textoDe(value).replace(',', '.')) ?? undefined
}

function pairOf(value: unknown): [number, number] | undefined {
  const [low, high, ...others] = lista(value).map(numberOf)
  return low === undefined || high === undefined || others.length > 0 ? undefined : [low, high]
}
