import { useCallback, useEffect, useMemo, useState } from 'react'
import type { FoundJobs, JobQuery, JobRecord } from '../../shared/jobs'
import { MAX_BATCH_RUNS } from '../runs'
import { api } from '../shell'

const NONE: FoundJobs = { jobs: [], total: 0 }

export interface OlderRuns {
  jobs: JobRecord[]
  /** How many more fit the query. */
  left: number
  showMore: () => void
}

/**
 * Runs of batches beyond the newest ones, which are all that the list of every screen holds: those that fit the query, and the
 * one that the address asks for.
 */
export function useOlderRuns(
  listed: JobRecord[],
  query: JobQuery,
  requested: string | undefined,
  refreshed: number,
): OlderRuns {
  const [found, setFound] = useState(NONE)
  const [pages, setPages] = useState({ query, count: 1 })
  const count = pages.query === query ? pages.count : 1
  const mayLack = listed.filter(({ batchId }) => batchId).length >= MAX_BATCH_RUNS
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked anew whenever the list is
  useEffect(() => {
    if (!mayLack) return setFound(NONE)
    let wanted = true
    api.jobs
      .findInBatches(query, count * MAX_BATCH_RUNS)
      .then((answer) => wanted && answer.ok && setFound(answer.data))
    return () => {
      wanted = false
    }
  }, [mayLack, query, count, refreshed])

  const [linked, setLinked] = useState<JobRecord | null>(null)
  const isMissing = requested !== undefined && !listed.some(({ id }) => id === requested)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same
  useEffect(() => {
    if (!isMissing) return
    let wanted = true
    api.jobs.get(requested).then((answer) => wanted && setLinked(answer.ok ? answer.data : null))
    return () => {
      wanted = false
    }
  }, [isMissing, requested, refreshed])

  const jobs = useMemo(() => {
    const known = new Set(listed.map(({ id }) => id))
    return [...found.jobs, ...(linked ? [linked] : [])].filter(({ id }) => !known.has(id) && known.add(id))
  }, [listed, found, linked])
  return {
    jobs,
    left: found.total - found.jobs.length,
    showMore: useCallback(() => setPages({ query, count: count + 1 }), [query, count]),
  }
}
