import { useCallback, useEffect, useMemo, useState } from 'react'
import type { FoundJobs, JobQuery, JobRecord } from '../../shared/jobs'
import { MAX_BATCH_RUNS } from '../runs'
import { api } from '../shell'

const NONE: FoundJobs & { query?: JobQuery } = { jobs: [], total: 0, analyses: [] }

export interface OlderRuns {
  jobs: JobRecord[]
  /** The newest run of each analysis that a batch has ever run. */
  analyses: JobRecord[]
  /** Whether others may come for this query. */
  isAsking: boolean
  /** How many more fit the query. */
  left: number
  showMore: () => void
}

/**
 * Runs of batches beyond the newest ones, which are all that the list of every screen holds: those that fit the query, and the
 * one that is needed whatever fits: the address asks for it, or somebody looks at it.
 */
export function useOlderRuns(
  listed: JobRecord[],
  query: JobQuery,
  needed: string | null,
  refreshed: number,
): OlderRuns {
  const [found, setFound] = useState(NONE)
  const [pages, setPages] = useState({ query, count: 1 })
  const count = pages.query === query ? pages.count : 1
  const mayLack = listed.filter(({ batchId }) => batchId).length >= MAX_BATCH_RUNS
  // While a batch runs, new ones push others out of the list. Asked once for as many as it holds, nothing is missing between.
  const newest = listed.find(({ batchId }) => batchId)?.id
  const [askedAt, setAskedAt] = useState(newest)
  if (askedAt !== newest && !listed.some(({ id }) => id === askedAt)) setAskedAt(newest)
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked anew whenever the list is
  useEffect(() => {
    if (!mayLack) return setFound(NONE)
    let wanted = true
    api.jobs
      .findInBatches(query, count * MAX_BATCH_RUNS)
      .then((answer) => wanted && answer.ok && setFound({ ...answer.data, query }))
    return () => {
      wanted = false
    }
  }, [mayLack, askedAt, query, count, refreshed])

  // The needed one as it was last seen, so that it stays when it leaves the list or no longer fits.
  const [kept, setKept] = useState<JobRecord | null>(null)
  const isNeeded = ({ id }: JobRecord) => id === needed
  const current = listed.find(isNeeded) ?? found.jobs.find(isNeeded)
  if (current && current !== kept) setKept(current)
  const isMissing = needed !== null && !current
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same
  useEffect(() => {
    if (!isMissing) return
    let wanted = true
    api.jobs.get(needed).then((answer) => wanted && setKept(answer.ok ? answer.data : null))
    return () => {
      wanted = false
    }
  }, [isMissing, needed, refreshed])

  const jobs = useMemo(() => {
    const known = new Set(listed.map(({ id }) => id))
    const others = kept?.id === needed ? [...found.jobs, kept] : found.jobs
    return others.filter(({ id }) => !known.has(id) && known.add(id))
  }, [listed, found, kept, needed])
  return {
    jobs,
    analyses: found.analyses,
    isAsking: mayLack && found.query !== query,
    left: found.total - found.jobs.length,
    showMore: useCallback(() => setPages({ query, count: count + 1 }), [query, count]),
  }
}
