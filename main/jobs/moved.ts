import { sep } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import { paths } from '../app'
import { jobDirFor } from './folders'

/**
 * Profiles move: to another computer, with a renamed home, back from a backup. A run's folder lies where its record was
 * found, and what this says of other places in the profile holds for the place where that lay when it was written.
 */
export function asItLiesNow(record: JobRecord): JobRecord {
  const { id, jobDir } = record
  const now = jobDirFor(id)
  if (jobDir === now) return record
  const place = placeNow(id, jobDir)
  const placesIn = (value: unknown): unknown =>
    Array.isArray(value) ? value.map(placesIn) : typeof value === 'string' ? place(value) : value
  return {
    ...record,
    jobDir: now,
    inputFiles: record.inputFiles.map(place),
    params: Object.fromEntries(Object.entries(record.params).map(([name, value]) => [name, placesIn(value)])),
    artifacts: record.artifacts.map((one) => (one.path ? { ...one, path: place(one.path) } : one)),
  }
}

/** Where a file of the profile lies now that lay there when the job had this folder. */
export function placeNow(id: string, jobDir: string): (path: string) => string {
  const profile = paths.userDataDir()
  const inProfile = jobDirFor(id).slice(profile.length)
  if (!jobDir.endsWith(inProfile)) return (path) => path
  const before = jobDir.slice(0, -inProfile.length) + sep
  return (path) => (path.startsWith(before) ? profile + sep + path.slice(before.length) : path)
}
