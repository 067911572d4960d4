import { create } from 'zustand'
import type { FileEntry } from '../../shared/workspace'
import { api, atStake, EVERY_ENDING, errorMessage, mayLeave, setStake, useStore } from '../shell'
import { type Arrangement, arrange, type Halves, putInHalf, split } from './arrange'
import type { DocAttachment, PanelMark } from './panel'

/** What the back end says of a document's file. */
export type FileRecord = { state: 'pronto'; entry: FileEntry } | { state: 'erro'; reason: string }

/** What the Viewer knows of the open documents, by their paths, while it is there. */
interface ViewerState {
  /** A document without a record is still being asked for. */
  arquivos: Record<string, FileRecord>
  anexos: Record<string, DocAttachment>
  /** How often a file was read again, because it had changed. */
  rereadings: Record<string, number>
  /** What has changed by now, but isn't read again: that would cost what was done on it. */
  outdated: Record<string, FileEntry>
  /** Those whose viewer has something to lose. */
  kept: string[]
  halves: Halves | null
  usage: string[]
  /** Files are being chosen or opened. */
  opening: boolean
}

const INITIAL: ViewerState = {
  arquivos: {},
  anexos: {},
  rereadings: {},
  outdated: {},
  kept: [],
  halves: null,
  usage: [],
  opening: false,
}

export const useViewer = create<ViewerState>()(() => INITIAL)

/** Follows the open documents until the answered function is called, which forgets all but them. */
export function followDocuments(): () => void {
  follow()
  const unsubscribe = useStore.subscribe((state, before) => {
    if (state.openDocs !== before.openDocs || state.activeDocPath !== before.activeDocPath) follow()
  })
  return () => {
    unsubscribe()
    useViewer.setState(INITIAL)
  }
}

function follow() {
  const open = openPaths()
  rearrange(arrange(open, arrangement()))
  useViewer.setState(({ arquivos, anexos, rereadings, outdated }) => ({
    arquivos: only(open, arquivos),
    anexos: only(open, anexos),
    rereadings: only(open, rereadings),
    outdated: only(open, outdated),
  }))
  askForRecords()
}

let asking = false

/** One after the other, in the order of the tabs. */
async function askForRecords() {
  if (asking) return
  asking = true
  for (;;) {
    const path = openPaths().find((path) => !useViewer.getState().arquivos[path])
    if (path === undefined) break
    const record = await readRecord(path)
    if (openPaths().includes(path)) keepRecord(path, record)
  }
  asking = false
}

export function readRecord(path: string): Promise<FileRecord> {
  return api.fs.stat(path).then(
    (answer) =>
      answer.ok ? { state: 'pronto', entry: answer.data } : { state: 'erro', reason: answer.error },
    (error) => ({ state: 'erro', reason: errorMessage(error) }),
  )
}

function keepRecord(path: string, record: FileRecord) {
  useViewer.setState(({ arquivos }) => ({ arquivos: { ...arquivos, [path]: record } }))
}

/** Shows what has become of the open files since they were read. */
export async function renewDocuments(): Promise<void> {
  for (const path of openPaths()) {
    if (!useViewer.getState().arquivos[path]) continue
    const record = await readRecord(path)
    // Of a file that is gone, what was read stays.
    if (record.state === 'pronto') renew(record.entry)
  }
}

function renew(entry: FileEntry) {
  const { path } = entry
  const { arquivos, kept } = useViewer.getState()
  const known = arquivos[path]
  if (!known || !openPaths().includes(path)) return
  if (known.state === 'pronto' && isSameFile(known.entry, entry)) return
  if (kept.includes(path))
    useViewer.setState(({ outdated }) => ({ outdated: { ...outdated, [path]: entry } }))
  else reread(entry)
}

function isSameFile(a: FileEntry, b: FileEntry): boolean {
  return a.modifiedAt === b.modifiedAt && a.size === b.size
}

function reread(entry: FileEntry) {
  const { path } = entry
  keepRecord(path, { state: 'pronto', entry })
  useViewer.setState(({ rereadings, outdated: { [path]: _, ...outdated } }) => ({
    rereadings: { ...rereadings, [path]: (rereadings[path] ?? 0) + 1 },
    outdated,
  }))
}

/** Reads a file again that has changed, unless the person wants to keep what is unsaved. */
export async function rereadOutdated(path: string): Promise<void> {
  const entry = useViewer.getState().outdated[path]
  if (entry && (await mayDiscard('reread', [path]))) reread(entry)
}

/** Opens a file together with what belongs over it, so that its viewer never sees it alone. */
export function openEntry(entry: FileEntry, anexo?: DocAttachment) {
  if (anexo) attach(entry.path, anexo)
  openEntries(entry)
}

/** Opens files in one step: only the last one is read at once. */
export function openEntries(...entries: FileEntry[]) {
  for (const entry of entries) {
    if (useViewer.getState().arquivos[entry.path]) renew(entry)
    else keepRecord(entry.path, { state: 'pronto', entry })
  }
  useStore.getState().openDoc(...entries.map(({ path, name, kind }) => ({ path, name, kind })))
}

/** Each call is a request of its own: what somebody took off comes back with the next one. */
export function attach(path: string, anexo: DocAttachment) {
  useViewer.setState(({ anexos }) => ({ anexos: { ...anexos, [path]: anexo } }))
}

export function toggleSplit() {
  const halves = useViewer.getState().halves ? null : split(openPaths(), arrangement())
  rearrange(arrange(openPaths(), { ...arrangement(), halves }))
}

export function chooseForHalf(half: 0 | 1, path: string) {
  const { halves } = useViewer.getState()
  if (halves)
    rearrange(arrange(openPaths(), { ...arrangement(), halves: putInHalf(halves, half, path), active: path }))
}

export function showOnly(path: string) {
  rearrange(arrange(openPaths(), { ...arrangement(), halves: null, active: path }))
}

/** What a viewer would lose with its panel. */
export function markPanel(path: string, mark: PanelMark) {
  const unsaved = mark !== null && typeof mark === 'object'
  setStake(
    stakeOf(path),
    unsaved ? { sentence: mark.unsaved, endings: EVERY_ENDING, leave: mark.leave } : null,
  )
  const { kept } = useViewer.getState()
  if (kept.includes(path) === (mark !== null)) return
  useViewer.setState({ kept: mark ? [...kept, path] : kept.filter((other) => other !== path) })
}

/** Asks before unsaved work would go with these documents' viewers. */
export function mayDiscard(ending: 'close' | 'convert' | 'reread', paths: string[]): Promise<boolean> {
  return mayLeave(ending, paths.map(stakeOf))
}

export function isUnsaved(paths: string[]): boolean {
  return atStake('close', paths.map(stakeOf)).length > 0
}

/** Closes documents, unless the person wants to keep what is unsaved in them. */
export async function closeDocuments(paths: string[]): Promise<void> {
  if (await mayDiscard('close', paths)) for (const path of paths) useStore.getState().closeDoc(path)
}

export function openPaths(): string[] {
  return useStore.getState().openDocs.map(({ path }) => path)
}

function arrangement(): Arrangement {
  const { halves, usage } = useViewer.getState()
  return { active: useStore.getState().activeDocPath, halves, usage }
}

function rearrange({ active, halves, usage }: Arrangement) {
  useViewer.setState({ halves, usage })
  if (active !== useStore.getState().activeDocPath) useStore.getState().setActiveDoc(active)
}

function stakeOf(path: string): string {
  return `viewer:${path}`
}

function only<T>(paths: string[], table: Record<string, T>): Record<string, T> {
  return Object.fromEntries(Object.entries(table).filter(([path]) => paths.includes(path)))
}
