import type { RSessionObject } from '../../shared/session'
import { isRecord } from '../../shared/values'

/** The lines in which r-library/lib/sessao.R answers; all others are what the person's code prints. */
export type Reply =
  | { kind: 'ready'; rVersion: string | null }
  /** What R would write to the error stream, in its place among the output. */
  | { kind: 'message'; text: string }
  | { kind: 'objects'; objects: RSessionObject[] }
  | { kind: 'result'; result: Result | null }

export interface Result {
  /** Absent when it is that of the request in flight. */
  id?: string
  ok: boolean
  /** A person stopped it. */
  interrupted: boolean
  output: string
  error: string
  plots: string[]
  durationMs?: number
  memoryBytes?: number
}

const READY = '[[TVS:READY]]'
const MESSAGE = '[[TVS:MESSAGE]]'
const OBJECTS = '[[TVS:OBJECTS]]'
const RESULT = '[[TVS:RESULT]]'

/** Null for a line that is no reply. `unreadable` hears of one that can't be parsed, which then says nothing. */
export function readReply(line: string, unreadable: (error: unknown) => void): Reply | null {
  if (!line.startsWith('[[TVS:')) return null
  const parse = (marker: string): unknown => {
    try {
      return JSON.parse(line.slice(marker.length))
    } catch (error) {
      unreadable(error)
      return null
    }
  }
  if (line.startsWith(READY)) return { kind: 'ready', rVersion: versionOf(parse(READY)) }
  if (line.startsWith(MESSAGE)) return { kind: 'message', text: String(parse(MESSAGE) ?? '') }
  if (line.startsWith(OBJECTS)) return { kind: 'objects', objects: interpretarObjetos(parse(OBJECTS)) }
  if (line.startsWith(RESULT)) return { kind: 'result', result: resultOf(parse(RESULT)) }
  return null
}

function versionOf(value: unknown): string | null {
  return isRecord(value) ? (filled(value.rVersion) ?? null) : null
}

function interpretarObjetos(value: unknown): RSessionObject[] {
  if (!Array.isArray(value)) return []
  return value.filter(isRecord).flatMap((item) => {
    const name = filled(item.name)
    if (!name) return []
    const summary = typeof item.summary === 'string' ? item.summary : ''
    const className = filled(item.className) ?? 'desconhecido'
    return [{ name, className, summary, sizeBytes: finite(item.sizeBytes) ?? 0 }]
  })
}

function resultOf(value: unknown): Result | null {
  if (!isRecord(value)) return null
  const error = decoded(value.error)
  return {
    id: filled(value.id),
    ok: value.ok === true && !error,
    interrupted: value.interrupted === true,
    output: decoded(value.output),
    error,
    plots: Array.isArray(value.plots) ? value.plots.filter((path) => filled(path)) : [],
    durationMs: finite(value.ms),
    memoryBytes: finite(value.memoryBytes),
  }
}

function filled(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}

function finite(value: unknown): number | undefined {
  return Number.isFinite(value) ? (value as number) : undefined
}

function decoded(value: unknown): string {
  return typeof value === 'string' ? Buffer.from(value, 'base64').toString('utf8') : ''
}
