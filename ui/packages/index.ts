import { useEffect } from 'react'
import { create } from 'zustand'
import type { StartedJob } from '../../shared/jobs'
import type { RInfo } from '../../shared/r'
import type { IpcResult } from '../../shared/result'
import type { RPackageStatus } from '../../shared/runtimes'
import { isInProgress, useJobs } from '../runs'
import { api, unwrap, useStore, whileSignedIn } from '../shell'

/** What is known of the R packages that the application and its cards use. */
export interface Packages {
  /** null while nobody knows: R is missing, has not answered yet, or could not say. */
  all: RPackageStatus[] | null
  /** The names of those that are installed; null likewise. */
  installed: ReadonlySet<string> | null
  checking: boolean
  /** Why the last check failed. */
  error: string | null
}

const UNKNOWN: Packages = {
  all: null,
  installed: null,
  checking: false,
  error: null,
}
const useKnown = create<Packages>()(() => UNKNOWN)

let newest = 0
let askedOf: RInfo | null = null
/** Runs that install packages, by their ids. */
const installing = new Set<string>()

/**
 * The packages as they stand. R is asked when the first screen wants to know, when it is found anew and when an
 * installation has ended; `checkPackages` asks on demand.
 */
export function usePackages(): Packages {
  const rInfo = useStore((state) => state.rInfo)
  useEffect(() => {
    if (!rInfo || rInfo === askedOf) return
    if (rInfo.available) checkPackages()
    else forget()
  }, [rInfo])
  return useKnown()
}

export async function checkPackages() {
  const mine = ++newest
  askedOf = useStore.getState().rInfo
  useKnown.setState({ checking: true, error: null })
  const answer = await api.r.packages()
  if (mine !== newest) return
  if (answer.ok) {
    const installed = answer.data.filter((status) => status.installed).map(({ name }) => name)
    useKnown.setState({ ...UNKNOWN, all: answer.data, installed: new Set(installed) })
  } else {
    useKnown.setState({ ...UNKNOWN, error: answer.error })
  }
}

/** Starts an installation and answers the id of its run. A refusal is thrown. */
export async function installPackages(names: string[]): Promise<string> {
  return noteInstalling(await api.r.installPackages(names))
}

/** As above, for the newest versions of packages that may be there already. */
export async function updatePackages(names: string[]): Promise<string> {
  return noteInstalling(await api.packages.update({ ecosystem: 'r', names }))
}

function noteInstalling(answer: IpcResult<StartedJob>): string {
  const { jobId } = unwrap(answer)
  installing.add(jobId)
  return jobId
}

function forget() {
  newest++
  askedOf = null
  useKnown.setState(UNKNOWN)
}

useJobs.subscribe(({ jobs }) => {
  if (installing.size === 0) return
  const ended = jobs.filter((job) => installing.has(job.id) && !isInProgress(job))
  for (const { id } of ended) installing.delete(id)
  if (ended.length > 0) checkPackages()
})

whileSignedIn(() => {
  const unsubscribe = api.packages.onProgress(({ ecosystem, done }) => {
    if (ecosystem === 'r' && done) checkPackages()
  })
  return () => {
    unsubscribe()
    installing.clear()
    forget()
  }
})
