import { create } from 'zustand'
import type { BidsDataset, BidsSubject, FileEntry } from '../../shared/workspace'
import { api, t } from '../shell'

/** Subjects shown at first, and added by each request for more. */
const SUBJECT_PAGE = 25

const MODALITY_ORDER = [
  'anat',
  'func',
  'dwi',
  'fmap',
  'perf',
  'pet',
  'eeg',
  'ieeg',
  'meg',
  'nirs',
  'micr',
  'motion',
  'beh',
] as const
/** The group of the files without a modality. */
const OTHER_GROUP = '__outros__'

interface BidsState {
  /** By the dataset's folder. */
  bidsCache: ReadonlyMap<string, BidsDataset>
  bidsLoading: boolean
  bidsError: string | null
  /** After a cancel, nothing is scanned until the person asks for it. */
  bidsCanceled: boolean
  openSubjects: ReadonlySet<string>
  subjectLimit: number
}

const OF_ONE_DATASET = {
  bidsLoading: false,
  bidsError: null,
  openSubjects: new Set<string>(),
  subjectLimit: SUBJECT_PAGE,
}

/** What scans of datasets have found while the screen is open. */
export const useBids = create<BidsState>()(() => ({
  bidsCache: new Map(),
  bidsCanceled: false,
  ...OF_ONE_DATASET,
}))

/** The answer to any other scan is dropped. */
let bidsToken = 0

/** Scans a dataset, unless it is known already or scans are off. Answers how to abandon the scan. */
export function scanWhileShown(folder: string): () => void {
  const { bidsCache, bidsCanceled } = useBids.getState()
  if (!bidsCache.has(folder) && !bidsCanceled) scan(folder)
  return abandonScan
}

async function scan(folder: string) {
  const token = ++bidsToken
  useBids.setState({ bidsLoading: true, bidsError: null })
  const answer = await api.projects.scanBids(folder)
  if (token !== bidsToken) return
  if (answer.ok)
    useBids.setState(({ bidsCache }) => ({ bidsCache: new Map(bidsCache).set(folder, answer.data) }))
  useBids.setState({ bidsLoading: false, bidsError: answer.ok ? null : answer.error })
}

function abandonScan() {
  bidsToken++
  useBids.setState({ bidsLoading: false })
}

export function cancelBidsScan() {
  abandonScan()
  useBids.setState({ bidsCanceled: true })
}

/** Scans a dataset because the person asks for it. */
export function rescanBids(folder: string) {
  const bidsCache = new Map(useBids.getState().bidsCache)
  bidsCache.delete(folder)
  useBids.setState({ bidsCache, bidsCanceled: false })
  scan(folder)
}

/** Another dataset is looked at from now on. */
export function closeDataset() {
  bidsToken++
  useBids.setState(OF_ONE_DATASET)
}

export function forgetScans() {
  closeDataset()
  useBids.setState({ bidsCache: new Map(), bidsCanceled: false })
}

export function toggleSubject(id: string) {
  const openSubjects = new Set(useBids.getState().openSubjects)
  if (!openSubjects.delete(id)) openSubjects.add(id)
  useBids.setState({ openSubjects })
}

export function showMoreSubjects() {
  useBids.setState(({ subjectLimit }) => ({ subjectLimit: subjectLimit + SUBJECT_PAGE }))
}

/** The session of the files that lie outside session folders is none. */
export function sessionsOf({ sessions }: BidsSubject): number {
  return sessions.filter(({ id }) => id !== null).length
}

export function filesOf({ sessions }: BidsSubject): number {
  return sessions.reduce((sum, { files }) => sum + files.length, 0)
}

export interface Group {
  key: string
  files: FileEntry[]
}

/** A session's files by modality; the groups in the order in which researchers know them. */
export function groupByModality(files: FileEntry[]): Group[] {
  const groups = new Map<string, FileEntry[]>()
  for (const file of files) {
    const key = file.bids?.modality?.toLowerCase() || OTHER_GROUP
    const group = groups.get(key)
    if (group) group.push(file)
    else groups.set(key, [file])
  }
  return Array.from(groups, ([key, files]) => ({ key, files })).sort(
    (a, b) => positionOf(a.key) - positionOf(b.key) || a.key.localeCompare(b.key, 'pt-BR'),
  )
}

function positionOf(key: string): number {
  if (key === OTHER_GROUP) return MODALITY_ORDER.length + 1
  const position = (MODALITY_ORDER as readonly string[]).indexOf(key)
  return position < 0 ? MODALITY_ORDER.length : position
}

export function modalityLabel(key: string): string {
  if (key === OTHER_GROUP) return t('trabalho.modalidade.outros')
  const known = MODALITY_ORDER.find((known) => known === key.toLowerCase())
  return known ? t(`trabalho.modalidade.${known}`) : key
}

export function modalityTag(key: string): string {
  return key === OTHER_GROUP ? t('trabalho.bids.outros_tag') : key
}
