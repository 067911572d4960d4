import type { Artifact } from '../shared/jobs'
import type { Card } from './cards.mjs'

export interface CardRun {
  folder: string
  exitCode: number
  seconds: number
  console: string
  results: {
    status: string
    error?: string
    metrics: Record<string, number | string | null>
    artifacts: Artifact[]
  } | null
}

export function runCard(options: {
  card: Card
  code?: string
  files?: string[]
  params?: Record<string, unknown>
  folder?: string
  onLine?: (line: string) => void
  timeoutMs?: number
}): Promise<CardRun>

export function sampleFiles(sample: Card['samples'][number] | undefined): string[]
