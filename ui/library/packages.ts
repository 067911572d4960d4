/*
 * Asks the main API for the R packages and keeps the installed names as a set for quick lookup.
 * The effect runs again when rInfo in the store changes or when check raises the round counter.
 * Until a good answer comes, and after a failed one, installed is null.
 */
import { useEffect, useMemo, useState } from 'react'
import type { RPackageStatus } from '../../shared/runtimes'
import { api, useStore } from '../shell'
import type { InstalledPackages } from './catalog'

export interface PackageCheck {
  installed: InstalledPackages
  error: string | null
  checking: boolean
  check: () => void
}

/** Which R packages are installed, asked anew whenever R is found anew. */
export function usePackageCheck(): PackageCheck {
  const rInfo = useStore((state) => state.rInfo)
  const [packages, setPackages] = useState<RPackageStatus[] | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [checking, setChecking] = useState(false)
  const [round, setRound] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each round asks again
  useEffect(() => {
    if (!rInfo) return
    if (!rInfo.available) {
      setPackages(null)
      // The request cut off by the cleanup can no longer switch this off, so it is done here.
      setChecking(false)
      return
    }
    // Belongs to this run of the effect: the cleanup sets it to false, so a late answer can't
    // overwrite that of a newer run.
    let current = true
    setChecking(true)
    setError(null)
    api.r.packages().then((answer) => {
      if (!current) return
      setPackages(answer.ok ? answer.data : null)
      setError(answer.ok ? null : answer.error)
      setChecking(false)
    })
    return () => {
      current = false
    }
  }, [rInfo, round])

  const installed = useMemo(
    () => packages && new Set(packages.filter((status) => status.installed).map(({ name }) => name)),
    [packages],
  )
  return { installed, error, checking, check: () => setRound((before) => before + 1) }
}
