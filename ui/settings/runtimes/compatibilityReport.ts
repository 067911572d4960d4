/*
 * Finds the compatibility report that a finished job left behind and brings it into a shape the
 * screen can rely on. Texts already at hand are tried first, then JSON files among the artifacts;
 * the first usable report ends the search. Each text is parsed in several ways, and each parsed
 * value is checked for the report's marks before its fields are filled in.
 */
import type { JobRecord } from '../../../shared/jobs'
import type { CompatibilityReport } from '../../../shared/runtimes'
import { isRecord } from '../../../shared/values'
import type { ConsoleLine } from '../../runs'
import { api } from '../../shell'

const asText = (value: unknown) => (typeof value === 'string' ? value : '')
/**
 * Numeric strings aren't converted: '12' gives 0, as do NaN and infinities.
 */
const asCount = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0)
const asRecords = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** A report that lacks some of its fields is still worth showing. */
function asCompatibilityReport(value: unknown): CompatibilityReport | null {
  // Two numbers and the failed list are the least that marks a report; other fields get defaults.
  // A total of 1e999 parses to Infinity, passes this test and ends up as 0.
  if (!isRecord(value) || typeof value.total !== 'number' || typeof value.passed !== 'number') return null
  if (!Array.isArray(value.failed)) return null
  return {
    startedAt: asText(value.startedAt),
    finishedAt: asText(value.finishedAt),
    durationMs: asCount(value.durationMs),
    total: asCount(value.total),
    passed: asCount(value.passed),
    failed: asRecords(value.failed).flatMap(({ scriptId, title, error }) => {
      // An entry without an id is dropped, so this list can be shorter than the one received.
      const id = asText(scriptId)
      return id ? [{ scriptId: id, title: asText(title) || id, error: asText(error) }] : []
    }),
    skipped: asRecords(value.skipped).flatMap(({ scriptId, reason }) => {
      const id = asText(scriptId)
      return id ? [{ scriptId: id, reason: asText(reason) }] : []
    }),
    versions: asRecords(value.versions).flatMap(({ ecosystem, name, version }) =>
      asText(name)
        ? [
            {
              ecosystem: ecosystem === 'python' ? ('python' as const) : ('r' as const),
              name: asText(name),
              version: asText(version),
            },
          ]
        : [],
    ),
  }
}

const MAX_REPORT_BYTES = 8_000_000

/** A finished check's report: as an output, printed among other lines, or in a file. null when it left none. */
export async function findReport(
  { artifacts }: Pick<JobRecord, 'artifacts'>,
  printed: ConsoleLine[],
): Promise<CompatibilityReport | null> {
  const texts = artifacts.flatMap(({ content, value }) => [content, value])
  for (const text of [...texts, printed.map((line) => line.text).join('\n')]) {
    const report = typeof text === 'string' && reportFromText(text)
    if (report) return report
  }
  // Files come last because they need a read each; one that can't be read is passed over.
  for (const { path } of artifacts) {
    if (!path?.toLowerCase().endsWith('.json')) continue
    const file = await api.fs.readText(path, MAX_REPORT_BYTES)
    const report = file.ok && reportFromText(file.data)
    if (report) return report
  }
  return null
}

export function reportFromText(text: string): CompatibilityReport | null {
  const whole = text.trim()
  const lines = whole.split('\n').map((line) => line.trim())
  const objects = lines.filter((line) => line.startsWith('{') && line.endsWith('}'))
  // Catches an object spread over lines or surrounded by other text: from 'ok {"total":3} done' it
  // cuts '{"total":3}'. Without braces it is empty and gets skipped.
  const stretch = whole.slice(whole.indexOf('{'), whole.lastIndexOf('}') + 1)
  for (const candidate of [whole, ...objects, stretch]) {
    const report = candidate && tryParseReport(candidate)
    if (report) return report
  }
  return null
}

function tryParseReport(text: string): CompatibilityReport | null {
  try {
    return pickReport(JSON.parse(text))
  } catch {
    return null
  }
}

/** The report itself, or what holds it under one of these names. */
function pickReport(value: unknown): CompatibilityReport | null {
  // A report at the top wins over a nested one, and nesting is followed one level deep.
  const report = asCompatibilityReport(value)
  if (report || !isRecord(value)) return report
  const { report: english, data, relatorio, compatibility, compatibilidade } = value
  for (const member of [english, data, relatorio, compatibility, compatibilidade]) {
    const inner = asCompatibilityReport(member)
    if (inner) return inner
  }
  return null
}
