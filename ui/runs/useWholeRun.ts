import { useEffect, useState } from 'react'
import type { JobRecord } from '../../shared/jobs'
import { api } from '../shell'
import { isInProgress } from './states'

/**
 * A run with every row of its tables, for screens that show it: the list of all runs has the first rows only. Until
 * the answer is there, and while the run goes on, that is the list's own record.
 */
export function useWholeRun<Run extends JobRecord | null>(listed: Run): Run | JobRecord {
  const [whole, setWhole] = useState<JobRecord | null>(null)
  const id = listed && !isInProgress(listed) ? listed.id : null
  useEffect(() => {
    if (!id) return
    let wanted = true
    api.jobs.get(id).then((answer) => wanted && answer.ok && setWhole(answer.data))
    return () => {
      wanted = false
    }
  }, [id])
  return whole && whole.id === id ? whole : listed
}
