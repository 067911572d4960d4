import { create } from 'zustand'
import type { FileEntry } from '../../shared/workspace'
import { api, atStake, EVERY_ENDING, errorMessage, mayLeave, setStake, unwrap, useStore } from '../shell'
import { type Arrangement, arrange, type Halves, putInHalf, split } from './arrange'
import type { DocAttachment, PanelMark } from './panel'

/** What the back end says of a document's file. */
export type FileRecord = { state: 'pronto'; entry: FileEntry } | { state: 'erro'; reason: string }

/** What the Viewer knows of the open documents, by their paths, while it is there. */
interface ViewerState {
  /** A document without a record is still being asked for. */
  arquivos: Record<string, FileRecord>
  anexos: Record<string, DocAttachment>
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
  useViewer.setState(({ arquivos, anexos }) => ({
    arquivos: only(open, arquivos),
    anexos: only(open, anexos),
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

function readRecord(path: string): Promise<FileRecord> {
  return api.fs.stat(path).then(
    (answer) =>
      answer.ok ? { state: 'pronto', entry: answer.data } : { state: 'erro', reason: answer.error },
    (error) => ({ state: 'erro', reason: errorMessage(error) }),
  )
}

function keepRecord(path: string, record: FileRecord) {
  useViewer.setState(({ arquivos }) => ({ arquivos: { ...arquivos, [path]: record } }))
}

/** Opens a file by its path. The document's path is the one that the back end gives. */
export async function openFile(path: string): Promise<void> {
  openEntry(unwrap(await api.fs.stat(path)))
}

/** Opens a file together with what belongs over it, so that its viewer never sees it alone. */
export function openEntry(entry: FileEntry, anexo?: DocAttachment) {
  keepRecord(entry.path, { state: 'pronto', entry })
  if (anexo) attach(entry.path, anexo)
  useStore.getState().openDoc({ path: entry.path, name: entry.name, kind: entry.kind })
}

/** @param revisited When the record says the same already it stays, so that nothing is asked for again. */
export function attach(path: string, anexo: DocAttachment, revisited?: boolean) {
  const { overlay, annotations, revisar } = useViewer.getState().anexos[path] ?? {}
  const isSame = overlay === anexo.overlay && annotations === anexo.annotations && revisar === anexo.revisar
  if (isSame && revisited) return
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
export function mayDiscard(ending: 'close' | 'convert', paths: string[]): Promise<boolean> {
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
