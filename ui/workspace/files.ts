import { create } from 'zustand'
import type { FileEntry } from '../../shared/workspace'
import { api, normalizeText } from '../shell'
import { type BidsLabel, bidsLabels, isDir } from './entries'

/** Shown of one folder: so many of its folders, and as many of its files. */
const MAX_LEVEL_ROWS = 300
/** Shown however many files there are: they speak of all the others. */
const ABOUT_ALL = /^(participants\.(tsv|csv|json)|dataset_description\.json)$/i
/** Folders shown open below each other. */
const MAX_TREE_DEPTH = 12
/** Labels shown of one file. */
const SHOWN_LABELS = 3

/** An entry of a folder, with what would otherwise be worked out again at each keystroke. */
export interface TreeEntry {
  file: FileEntry
  /** Its path from the project's folder, with "/" between the names. */
  rel: string
  dir: boolean
  searchName: string
  labels: BidsLabel[]
}

export type Level =
  { state: 'reading' } | { state: 'failed'; reason: string } | { state: 'read'; entries: TreeEntry[] }

interface FilesState {
  /** Which tree it is. Answers to an older one are dropped. */
  treeToken: number
  projectId: string | null
  /** The folder at the root of the tree, like every folder by its path from the project's own, which is "". */
  cwd: string
  children: ReadonlyMap<string, Level>
  expanded: ReadonlySet<string>
  filesQuery: string
  /** By path, in the order in which they were added. */
  selection: ReadonlyMap<string, FileEntry>
  /** The path at which a range begins. */
  anchor: string | null
}

const EMPTY_TREE = {
  children: new Map(),
  expanded: new Set<string>(),
  selection: new Map(),
  anchor: null,
} satisfies Partial<FilesState>

/** The tree of the selected project's files. */
export const useFiles = create<FilesState>()(() => ({
  treeToken: 0,
  projectId: null,
  cwd: '',
  filesQuery: '',
  ...EMPTY_TREE,
}))

/** Begins a tree at a folder, with everything read anew. */
export function startTree(projectId: string | null, cwd = '') {
  // Asked before anything is drawn: the answer is on its way meanwhile.
  const answer = projectId !== null && askLevel(projectId, cwd)
  useFiles.setState(({ treeToken }) => ({ treeToken: treeToken + 1, projectId, cwd, ...EMPTY_TREE }))
  if (answer) takeLevel(cwd, answer)
}

export function forgetFiles() {
  startTree(null)
  useFiles.setState({ filesQuery: '' })
}

export function reloadTree() {
  const { projectId, cwd } = useFiles.getState()
  startTree(projectId, cwd)
}

/** Makes a folder the root of the tree. */
export function enterFolder(rel: string) {
  const { projectId, cwd } = useFiles.getState()
  useFiles.setState({ filesQuery: '' })
  if (rel !== cwd) startTree(projectId, rel)
}

const askLevel = (projectId: string, rel: string) => api.projects.files(projectId, rel || null)

async function takeLevel(rel: string, asked: ReturnType<typeof askLevel>) {
  const { treeToken } = useFiles.getState()
  setLevel(rel, { state: 'reading' })
  const answer = await asked
  if (treeToken !== useFiles.getState().treeToken) return
  setLevel(
    rel,
    answer.ok
      ? { state: 'read', entries: answer.data.map((file) => treeEntry(rel, file)) }
      : { state: 'failed', reason: answer.error },
  )
}

function setLevel(rel: string, level: Level) {
  useFiles.setState(({ children }) => ({ children: new Map(children).set(rel, level) }))
}

function treeEntry(parent: string, file: FileEntry): TreeEntry {
  return {
    file,
    rel: parent ? `${parent}/${file.name}` : file.name,
    dir: isDir(file),
    searchName: normalizeText(file.name),
    labels: bidsLabels(file.bids).slice(0, SHOWN_LABELS),
  }
}

/** A folder that could not be read is read again when it is opened again. */
export function toggleFolder(rel: string) {
  const { projectId, expanded, children } = useFiles.getState()
  const others = new Set(expanded)
  if (others.delete(rel)) {
    useFiles.setState({ expanded: others })
    return
  }
  useFiles.setState({ expanded: others.add(rel) })
  const level = children.get(rel)
  if (projectId !== null && (!level || level.state === 'failed')) takeLevel(rel, askLevel(projectId, rel))
}

export interface VisibleLevel {
  nodes: VisibleNode[]
  /** Rows from here to the bottom of the last open folder. */
  rows: number
  /** Entries that the folder has, shown or not. */
  total: number
  /** Entries that pass the filter and have no room. */
  truncated: number
  loading: boolean
  error: string | null
}

export interface VisibleNode {
  entry: TreeEntry
  open: boolean
  children: VisibleLevel | null
}

export interface VisibleTree {
  /** The levels that it was made of. */
  children: ReadonlyMap<string, Level>
  filesQuery: string
  root: VisibleLevel
  /** The files of its rows, from top to bottom. */
  files: FileEntry[]
}

type Walked = Pick<FilesState, 'cwd' | 'children' | 'expanded' | 'filesQuery'>

let walked: Walked | null = null
let lastTree: VisibleTree

/** What the tree shows. Worked out anew only when something changed that it depends on. */
export function visibleTree(state: Walked): VisibleTree {
  if (
    walked?.children !== state.children ||
    walked.expanded !== state.expanded ||
    walked.filesQuery !== state.filesQuery ||
    walked.cwd !== state.cwd
  ) {
    walked = state
    lastTree = walk(state)
  }
  return lastTree
}

function walk({ cwd, children, expanded, filesQuery }: Walked): VisibleTree {
  const query = normalizeText(filesQuery.trim())
  const files: FileEntry[] = []

  const levelOf = (rel: string, depth: number): VisibleLevel => {
    const level = children.get(rel)
    const entries = level?.state === 'read' ? level.entries : []
    const nodes: VisibleNode[] = []
    let rows = 0
    let truncated = 0
    const shown = { folders: 0, files: 0 }
    for (const entry of entries) {
      const filesBefore = files.length
      const open = entry.dir && expanded.has(entry.rel)
      const inner = open && depth < MAX_TREE_DEPTH ? levelOf(entry.rel, depth + 1) : null
      if (!entry.searchName.includes(query) && !inner?.nodes.length) continue
      const group = entry.dir ? 'folders' : 'files'
      if (shown[group] >= MAX_LEVEL_ROWS && !(group === 'files' && ABOUT_ALL.test(entry.file.name))) {
        truncated++
        files.length = filesBefore
        continue
      }
      shown[group]++
      if (!entry.dir) files.push(entry.file)
      nodes.push({ entry, open, children: inner })
      rows += 1 + (inner?.rows ?? 0)
    }
    return {
      nodes,
      rows,
      total: entries.length,
      truncated,
      loading: level?.state === 'reading',
      error: level?.state === 'failed' ? level.reason : null,
    }
  }
  return { children, filesQuery, root: levelOf(cwd, 0), files }
}

/** A click on a file: alone, added or taken away with Ctrl, up to there with Shift. */
export function clickFile(
  file: FileEntry,
  { shiftKey, ctrlKey, metaKey }: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean },
) {
  const state = useFiles.getState()
  const selection = new Map(state.selection)
  const range = shiftKey ? visibleRange(visibleTree(state).files, state.anchor, file.path) : null
  if (range) {
    for (const each of range) selection.set(each.path, each)
    useFiles.setState({ selection })
    return
  }
  if (!ctrlKey && !metaKey) selection.clear()
  if (!selection.delete(file.path)) selection.set(file.path, file)
  useFiles.setState({ selection, anchor: file.path })
}

/** null when one of the ends is out of sight. */
function visibleRange(files: FileEntry[], from: string | null, to: string): FileEntry[] | null {
  const ends = [from, to].map((path) => files.findIndex((file) => file.path === path))
  return ends.includes(-1) ? null : files.slice(Math.min(...ends), Math.max(...ends) + 1)
}

export function selectAllVisible() {
  const { files } = visibleTree(useFiles.getState())
  if (files.length === 0) return
  useFiles.setState({
    selection: new Map(files.map((file) => [file.path, file])),
    anchor: files.at(-1)!.path,
  })
}

export function clearSelection() {
  useFiles.setState({ selection: new Map(), anchor: null })
}
