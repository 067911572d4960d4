import { idiomaAtual } from '../app'
import { type FileState, isSameState, stateOf } from './files'
import type { SignalReader, SignalSource } from './source'

const MAX_LOADED = 8

interface Loaded {
  reader: SignalReader
  source: Promise<SignalSource>
  /** The file that was asked for, as it was before a reader was chosen. */
  asked: FileState
  language: string
}

/** By the path that was asked for. */
const loaded = new Map<string, Loaded>()

/**
 * The recording to which a path belongs, and the first reader that takes it. Both are found anew after a change of any
 * of its files or of the language.
 */
export async function loadRecording(path: string, readers: SignalReader[]): Promise<Loaded> {
  const known = loaded.get(path)
  if (known && (await isCurrent(known))) return known
  const language = idiomaAtual()
  const asked = await stateOf(path)
  const { reader, header } = await chooseReader(path, readers)
  const source = reader.parse(header)
  const entry = { reader, source, asked, language }
  loaded.delete(path)
  loaded.set(path, entry)
  if (loaded.size > MAX_LOADED) loaded.delete(loaded.keys().next().value!)
  // What could not be read is tried again next time.
  source.catch(() => loaded.get(path) === entry && loaded.delete(path))
  return entry
}

async function chooseReader(path: string, readers: SignalReader[]) {
  for (const reader of readers) {
    const header = await reader.resolve(path)
    if (header !== null) return { reader, header }
  }
  throw new Error(`No reader takes ${path}`)
}

async function isCurrent({ source, asked, language }: Loaded): Promise<boolean> {
  const read = await source.catch(() => null)
  if (!read || language !== idiomaAtual()) return false
  // The file that was asked for is mostly one of them: each is looked at once.
  const files = new Map([...read.files, asked].map((file) => [file.path, file]))
  const now = await Promise.all([...files.keys()].map(stateOf))
  return now.every((state) => isSameState(state, files.get(state.path)!))
}
